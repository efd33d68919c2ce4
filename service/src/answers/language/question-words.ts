import { koreanStem } from './korean-stem.ts';
import { isStopWord } from './stop-words.ts';
import { isHangul, wordsIn } from './terms.ts';

/** What follows a noun without a blank; some only after a consonant, others only after a vowel. */
const particles = new RegExp(
  [
    '(까지|부터|에서|에게|한테|하고|에|의|도|만|좀)$',
    '(?<=[\u11a8-\u11c2])(으로|이랑|이나|은|이|을|과)$',
    '(?<=[\u1161-\u1175\u11af])(로|랑|나|는|가|를|와)$',
  ]
    .join('|')
    .normalize('NFD'),
  'u',
);

/** What makes a verb of a noun. */
const auxiliary = /(?<=..)[하할한해했합되될된돼됐받]\p{L}*$/u;

export interface QuestionWord {
  text: string;
  /** What its forms have in common. */
  stem: string;
}

/** Nobody asks for more at once; what is longer was pasted. */
const MAX_WORDS = 40;

/** The words that what is looked for should contain. */
export function questionWords(question: string): QuestionWord[] {
  // "몇 개" only asks, as "몇개" does; what is counted stands before it.
  const words = wordsIn(question.replaceAll('몇 ', '몇'))
    .filter((word) => !isStopWord(word))
    .map((word): QuestionWord => {
      const text = isHangul(word) ? nounIn(word) : word;
      return { text, stem: isHangul(word) ? koreanStem(text) : text };
    });
  return [...new Map(words.map((word) => [word.text, word])).values()].slice(0, MAX_WORDS);
}

/** "환불할" asks for "환불", "휴가는" for "휴가". */
function nounIn(word: string): string {
  const noun = word.replace(auxiliary, '').normalize('NFD').replace(particles, '').normalize('NFC');
  return noun.length >= 2 ? noun : word.replace(/(?<=^.)[을를은는]$/, '');
}
