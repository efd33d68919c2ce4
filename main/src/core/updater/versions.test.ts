import { expect, test } from 'vitest';
import { isNewerVersion } from './versions.ts';

test.each([
  ['1.10.0', '1.9.9', true],
  ['1.9.0', '1.10.0', false],
  ['1.7', '1.7.0', false],
  ['1.7.0.1', '1.7', true],
  ['2.0.0-beta', '2.0.0', false],
  ['2.0.0-beta', '1.9.0', true],
])('%s over %s: %s', (candidate, current, isNewer) => {
  expect(isNewerVersion(candidate, current)).toBe(isNewer);
});
