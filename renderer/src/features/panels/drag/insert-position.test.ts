/*
 * Pins down `reorder`: slots count the tabs before removal, so both 1 and 2 leave `b` in place.
 */
import { expect, test } from 'vitest';
import { reorder } from './insert-position.ts';

test.each([
  ['its own place', 1, undefined],
  ['the place behind it', 2, undefined],
  ['the first place', 0, 'b,a,c'],
  ['the last place', 3, 'a,c,b'],
])('a tab dropped on %s', (_where, slot, order) => {
  expect(reorder(['a', 'b', 'c'], 'b', slot)?.join()).toBe(order);
});
