/*
 * Checks that byte ranges become code unit ranges that cover whole characters, end with the text
 * and come out sorted.
 */
import { expect, test } from 'vitest';
import { byteRangesToCodeUnitRanges } from './text-ranges.ts';

const bytes = (start_byte: number, end_byte: number) => ({ start_byte, end_byte });

test.each([
  ['whole characters', [bytes(1, 3)], [[1, 2]]],
  ['parts of characters', [bytes(2, 4)], [[1, 4]]],
  ['beyond the end', [bytes(0, 100)], [[0, 5]]],
  ['behind the end', [bytes(90, 100)], []],
  ['malformed ones', [bytes(3, 3), bytes(4, 2), bytes(-1, 2)], []],
  [
    'several, in order',
    [bytes(7, 8), bytes(0, 1)],
    [
      [0, 1],
      [4, 5],
    ],
  ],
])('finds the characters of ranges in bytes: %s', (_name, ranges, expected) => {
  // Bytes 0, 1–2, 3–6 and 7 hold the four characters; the emoji fills code units 2 and 3.
  const found = byteRangesToCodeUnitRanges('aé😀b', ranges);
  expect(found.map(({ start, end }) => [start, end])).toEqual(expected);
});
