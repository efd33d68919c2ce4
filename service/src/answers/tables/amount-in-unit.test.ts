import { expect, test } from 'vitest';
import { amountInUnit } from './amount-in-unit.ts';

test.each([
  ['£12,345.00', 1e3, 'en', '£12.35 thousand'],
  ['-£12,345.00', 1e3, 'en', '-£12.35 thousand'],
  ['1,234,500,000원', 1e8, 'ko', '12.35억 원'],
  ['EUR 2,500,000', 1e6, 'en', 'EUR 2.5 million'],
  ['£850.00', 1e3, 'en', '£850.00'],
  ['18,200 kg', 1e3, 'en', '18,200 kg'],
  ['£12,345.00', 1, 'en', '£12,345.00'],
] as const)('%s in units of %i, in %s: %s', (amount, unit, language, text) => {
  expect(amountInUnit(amount, unit, language)).toBe(text);
});
