import { expect, test } from 'vitest';
import { isEndless } from './is-endless.ts';

test.each<[isEnd: boolean, kind: string, write: (i: number) => string]>([
  [
    true,
    'a sentence again and again',
    (i) => `But the census counted 6.${i} million people with a disability.`,
  ],
  [true, 'a list that only counts up', (i) => `${i}. Item ${i}`],
  [true, 'the next number', String],
  [false, 'a table of numbers', (i) => `| ${i} | ${['Mon', 'Tue', 'Wed'][i % 3]} | ${(i * i) % 89} |`],
  [false, 'days with what happens then', (i) => `- ${1 + (i % 30)} May: ${(i * 7919).toString(36)}`],
])('%s: %s', (isEnd, _, write) => {
  expect(isEndless(Array.from({ length: 3000 }, (_, i) => write(i)).join('\n'))).toBe(isEnd);
});
