import { stemmer } from 'stemmer';

/** Words by script: "3개월" is a number and a Korean word, "GW-200" two Latin ones. */
const word = /\p{Script=Hangul}+|[[\p{L}\p{N}]--\p{Script=Hangul}]+/gv;

export function wordsIn(text: string): string[] {
  return text.normalize('NFKC').toLowerCase().match(word) ?? [];
}

export function isHangul(text: string): boolean {
  return /^\p{Script=Hangul}/u.test(text);
}

/**
 * What a word is found by. Korean joins particles and other nouns to a noun without a blank, so its words
 * are known by their pairs of syllables; others by their stem.
 */
export function termsOf(word: string): string[] {
  if (!isHangul(word)) return [stemmer(word)];
  if (word.length === 1) return [word];
  return Array.from({ length: word.length - 1 }, (_, i) => word.slice(i, i + 2));
}

/**
 * What the forms of a Korean verb have in common: the first syllable and the consonant after it, as in
 * "고치다", "고친" and "고쳐".
 */
export function verbTerms(word: string): string[] {
  const [first = '', second] = word;
  return second && isHangul(word) ? [first + second.normalize('NFD').charAt(0)] : [];
}

export function termsIn(text: string): string[] {
  return wordsIn(text).flatMap((word) => [...termsOf(word), ...verbTerms(word)]);
}
