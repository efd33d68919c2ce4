import { stemmer } from 'stemmer';
import { koreanStem } from './korean-stem.ts';

/** Words by script: "GW-200" is two Latin ones. A number keeps what it counts: "3월", "10시". */
const word =
  /\p{N}+[\p{Script=Hangul}--[에의은는이가을를와과로도만까부]]|\p{Script=Hangul}+|[[\p{L}\p{N}]--\p{Script=Hangul}]+/gv;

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

/** Those of the words as they stand, and those of what they have in common with their other forms. */
export function termsIn(text: string): string[] {
  return wordsIn(text).flatMap((word) =>
    isHangul(word) ? [...termsOf(word), ...termsOf(koreanStem(word))] : termsOf(word),
  );
}
