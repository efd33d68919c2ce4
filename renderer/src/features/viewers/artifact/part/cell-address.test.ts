/*
 * Checks that an address in any letter case, with spaces, dollar signs or swapped corners, comes
 * back in one normal form, and that incomplete ones are refused.
 */
import { expect, test } from 'vitest';
import { cellAddressOf, parseCellAddress } from './cell-address.ts';

test.each([
  ['B2', 'B2'],
  [' b2 : c10', 'B2:C10'],
  ['C10:B2', 'B2:C10'],
  ['$AA$1:AB2', 'AA1:AB2'],
  ['B2:B2', 'B2'],
])('%s means %s', (text, address) => {
  const area = parseCellAddress(text);
  expect(area && cellAddressOf(area)).toBe(address);
});

test.each(['', 'B', '2', 'B0', 'B2:', 'B2:C', 'B2-C3', '가1'])('"%s" is no range', (text) =>
  expect(parseCellAddress(text)).toBeUndefined(),
);
