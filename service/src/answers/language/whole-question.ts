import { subjectsOf } from './follow-up.ts';
import { readBarePeriod } from './periods.ts';

const opening =
  /^\s*(?:and|or|so|but|then|what about|how about|그럼|그러면|그리고|그런데|근데)(?!\p{L})\s*/iu;

/**
 * "And in April?" goes on from the question before it, and takes the place of its month. Undefined for a question that
 * says all itself.
 */
export function wholeQuestion(question: string, earlierQuestions: readonly string[]): string | undefined {
  const before = earlierQuestions.at(-1);
  if (before === undefined || subjectsOf(question, earlierQuestions).length === 0) return undefined;
  const whole = wholeQuestion(before, earlierQuestions.slice(0, -1)) ?? before;
  const added = question.replace(opening, '');
  const { period } = readBarePeriod(added);
  const kept = period ? readBarePeriod(whole).rest : whole;
  return `${kept.replace(/[?.!]+\s*$/, '')} ${added}`.replace(/ +/g, ' ');
}

/** What a question that goes on from another says of its own, apart from its time. */
export function additionOf(question: string): string {
  return readBarePeriod(question.replace(opening, '')).rest;
}
