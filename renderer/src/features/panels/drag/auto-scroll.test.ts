/*
 * Checks the scroll step of a drag near either edge of a strip: negative to the left, positive to
 * the right, 0 where no way is left.
 */
import { expect, test } from 'vitest';
import { computeAutoScrollStep } from './auto-scroll.ts';

test.each([
  ['near the left end', 110, 50, -16],
  ['beyond the left end', 20, 50, -18],
  ['at the start already', 110, 0, 0],
  ['in the middle', 300, 50, 0],
  ['near the right end', 490, 50, 16],
  ['at the end already', 490, 200, 0],
])('a drag %s', (_where, clientX, scrollLeft, step) => {
  const strip = { containerLeft: 100, containerRight: 500, maxScrollLeft: 200 };
  expect(computeAutoScrollStep({ clientX, scrollLeft, ...strip })).toBe(step);
});
