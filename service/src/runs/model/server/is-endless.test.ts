import { expect, test } from 'vitest';
import { isEndless } from './is-endless.ts';

const lines = (write: (i: number) => string) => Array.from({ length: 200 }, (_, i) => write(i)).join('\n');

test('what says the same again and again is endless, a table is not', () => {
  expect(isEndless(lines((i) => `But the census counted 6.${i} million people with a disability.`))).toBe(
    true,
  );
  expect(isEndless(lines((i) => `| ${i} | ${['Mon', 'Tue', 'Wed'][i % 3]} | ${(i * i) % 89} |`))).toBe(false);
});
