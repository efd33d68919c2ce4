import { BULLET } from '../../markup-blocks.ts';

export type NumberFormat = (count: number) => string | undefined;

export interface Level {
  /** Undefined for kinds of numbers that are not known: these are left out. */
  format: NumberFormat | 'bullet' | undefined;
  /** "%1.%2" stands for the numbers of the first two levels. */
  text: string;
  start: number;
}

export interface List {
  levels: readonly (Level | undefined)[];
  /** Of the latest item of each level. */
  counts: number[];
}

const LETTERS = 'abcdefghijklmnopqrstuvwxyz';
const SYLLABLES = '가나다라마바사아자차카타파하';
const romanDigits = [
  [10, 'x'],
  [9, 'ix'],
  [5, 'v'],
  [4, 'iv'],
  [1, 'i'],
] as const;

export const numberFormats = {
  digits: String,
  smallLetters: (count) => LETTERS[count - 1],
  capitalLetters: (count) => LETTERS[count - 1]?.toUpperCase(),
  smallRoman: roman,
  capitalRoman: (count) => roman(count)?.toUpperCase(),
  syllables: (count) => SYLLABLES[count - 1],
  circledDigits: (count) => (count >= 1 && count <= 20 ? String.fromCodePoint(0x245f + count) : undefined),
} satisfies Record<string, NumberFormat>;

function roman(count: number): string | undefined {
  if (count < 1 || count >= 40) return undefined;
  let [rest, text] = [count, ''];
  for (const [value, digits] of romanDigits) {
    for (; rest >= value; rest -= value) text += digits;
  }
  return text;
}

/** The bullet or number of the next item of a level, which ends the levels below it. */
export function nextMark({ levels, counts }: List, depth: number): string | undefined {
  const startOf = (level: number) => levels[level]?.start ?? 1;
  counts[depth] = (counts[depth] ?? startOf(depth) - 1) + 1;
  counts.length = depth + 1;
  const level = levels[depth];
  if (level?.format === 'bullet') return BULLET;
  let isKnown = true;
  const text = level?.text.replace(/%(\d)/g, (_, place) => {
    const above = Number(place) - 1;
    const format = levels[above]?.format;
    const number = typeof format === 'function' ? format(counts[above] ?? startOf(above)) : undefined;
    isKnown &&= number !== undefined;
    return number ?? '';
  });
  return isKnown ? text : undefined;
}
