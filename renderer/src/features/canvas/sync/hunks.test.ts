/*
 * Treats strings as lists of characters to check the hunks between them. Two fixed pairs pin down
 * how differences are joined and placed, then random pairs are checked for two things: applying
 * the hunks gives the second string, and no shorter set of differences exists. A last case exceeds
 * the limit of the search.
 */
import { expect, test } from 'vitest';
import { randomFrom } from '#shared/testing/random-from.ts';
import { type Hunk, hunksBetween } from './hunks.ts';

const hunksOf = (a: string, b: string) => hunksBetween(a.length, b.length, (i, j) => a[i] === b[j]);

/**
 * Needs hunks in ascending order without overlap, since `at` only moves forward and everything
 * between two hunks is copied from `a`.
 */
function apply(a: string, b: string, hunks: readonly Hunk[]): string {
  let [result, at] = ['', 0];
  for (const { from, to, newFrom, newTo } of hunks) {
    result += a.slice(at, from) + b.slice(newFrom, newTo);
    at = to;
  }
  return result + a.slice(at);
}

test('hunks turn one list into the other with the fewest differences', () => {
  // The longest common subsequence has 4 letters, so 7 + 6 - 2 * 4 = 5 letters differ; two of them
  // are neighbours and join into one hunk.
  expect(hunksOf('abcabba', 'cbabac')).toHaveLength(4);
  expect(hunksOf('abcd', 'abxcd')).toEqual([{ from: 2, to: 2, newFrom: 2, newTo: 3 }]);
  const random = randomFrom(1);
  const text = () => Array.from({ length: random(12) }, () => 'abc'[random(3)]).join('');
  for (let round = 0; round < 3000; round += 1) {
    const [a, b] = [text(), text()];
    const hunks = hunksOf(a, b);
    expect(apply(a, b, hunks)).toBe(b);
    const differences = hunks.reduce(
      (sum, { from, to, newFrom, newTo }) => sum + to - from + newTo - newFrom,
      0,
    );
    expect(differences).toBe(a.length + b.length - 2 * commonLength(a, b));
  }
});

/**
 * Tries both ways at each mismatch and remembers nothing, so its time grows exponentially and the
 * random texts have to stay short.
 */
function commonLength(a: string, b: string): number {
  if (!a || !b) return 0;
  const [restOfA, restOfB] = [a.slice(1), b.slice(1)];
  if (a[0] === b[0]) return 1 + commonLength(restOfA, restOfB);
  return Math.max(commonLength(restOfA, b), commonLength(a, restOfB));
}

test('lists with almost nothing in common count as replaced after a limited search', () => {
  // After the common first entry, 19,999 entries remain on each side without a match. That would
  // take 39,998 differences, far above the limit of 2,000, so one hunk covers them all.
  const length = 20_000;
  const rewritten = { from: 1, to: length, newFrom: 1, newTo: length };
  expect(hunksBetween(length, length, (i, j) => i === 0 && j === 0)).toEqual([rewritten]);
});
