/*
 * Checks quarter turns of a region by one worked result and by turning it back.
 */
import { expect, test } from 'vitest';
import { rotateRegion } from './rotate-region.ts';

/**
 * Powers of two, so the sums are exact and can be compared without rounding.
 */
const region = { x: 0.125, y: 0.25, width: 0.5, height: 0.0625 };

test('a region turns with its page', () => {
  expect(rotateRegion(region, 90)).toEqual({ x: 0.6875, y: 0.125, width: 0.0625, height: 0.5 });
  expect(rotateRegion(rotateRegion(region, 90), 270)).toEqual(region);
  expect(rotateRegion(rotateRegion(region, 180), 180)).toEqual(region);
});
