import { expect, test } from 'vitest';
import { formatPhoneNumber, isValidPhoneNumber } from './phone.ts';

test.each([
  ['0101', '010-1', false],
  ['01012345678', '010-1234-5678', true],
  ['0101234567', '010-123-4567', false],
  ['010123456789', '010-1234-5678', true],
  ['0212', '02-12', false],
  ['021234567', '02-123-4567', true],
  ['0212345678', '02-1234-5678', true],
  ['0311234567', '031-123-4567', true],
  ['03112345678', '031-1234-5678', true],
  ['0121234567', '0121234567', false],
  ['+82 10-1234-5678', '82101234567', false],
  ['010', '010', false],
  ['', '', false],
])('%j is shown as %j, valid: %s', (typed, shown, valid) => {
  expect(formatPhoneNumber(typed)).toBe(shown);
  expect(isValidPhoneNumber(shown)).toBe(valid);
});
