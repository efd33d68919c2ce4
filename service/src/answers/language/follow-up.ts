import { questionWords } from './question-words.ts';

/** "이중" alone is "double". */
const amongThose =
  /(?<!\p{L})(?:(?:그 ?|이 )(?:중|가운데)|이중(?=에))(?:에서|에)?(?!\p{L})|\b(?:of|among) (?:those|these|them)\b/iu;

/** Whether it asks about what the answer before it has listed. */
export function asksAmongThose(question: string): boolean {
  return amongThose.test(question);
}

/** How a question leans on the one before it: by pointing at it, by going on, or by naming nothing but a subject. */
const leaning = [
  amongThose,
  /^(그럼|그러면|그래서|그리고|그런데|근데)(?= |$)|^(그거|그건|그게|거기|그날|그때|그 |이거|이건|여기)/,
  /^\S+( \S+)?[은는]요?\?*$/,
  /\b(it|its|they|their|them|there|that|those|these|he|she|his|her|him|one)\b/i,
  /^(and|or|so|but|then|what about|how about)\b/i,
];

/** How much what was asked before counts beside what is asked now. */
const LEANING = 0.7;
/** A question of one word may go on from it, too. */
const SHORT = 0.35;

export interface Subject {
  text: string;
  /** How much it counts beside the question itself. */
  weight: number;
}

const numbers = /\d+([.,]\d+)*/g;
const hasNumber = (text: string) => /\d/.test(text);

/**
 * What a question is about that goes on from earlier ones, the latest of them first. "And at 14 m?" takes the place of
 * the number in "How much does the crane lift at 10 m?".
 */
export function subjectsOf(question: string, earlierQuestions: readonly string[]): Subject[] {
  const subjects: Subject[] = [];
  let latest = question;
  let weight = 1;
  let isNumberTold = hasNumber(question);
  for (const earlier of earlierQuestions.toReversed()) {
    weight *= leanOf(latest);
    if (weight === 0) break;
    subjects.push({ text: isNumberTold ? earlier.replace(numbers, ' ') : earlier, weight });
    isNumberTold ||= hasNumber(earlier);
    latest = earlier;
  }
  return subjects;
}

/** Whether it says itself that it goes on from what was said before. */
export function leansOnEarlier(question: string): boolean {
  return leaning.some((pattern) => pattern.test(question.trim()));
}

function leanOf(question: string): number {
  if (leansOnEarlier(question)) return LEANING;
  return questionWords(question).length <= 1 ? SHORT : 0;
}
