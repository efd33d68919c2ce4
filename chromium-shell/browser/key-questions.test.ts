/*
 * Checks the rewritten policy text: sources come from `connect-src` in any case, else from
 * `default-src`, and `'none'` gives way to the address. Without either nothing changes, and
 * policies separated by commas are handled one by one.
 */
import { expect, test } from 'vitest';
import { allowKeyQuestions, KEY_QUESTION_ADDRESS } from './key-questions.ts';

test.each([
  [
    "default-src 'none'; img-src data:",
    `connect-src ${KEY_QUESTION_ADDRESS}; default-src 'none'; img-src data:`,
  ],
  [
    "default-src 'none'; Connect-Src  'self' blob:",
    `connect-src 'self' blob: ${KEY_QUESTION_ADDRESS}; default-src 'none'`,
  ],
  ['sandbox; img-src data:', 'sandbox; img-src data:'],
  ["default-src 'self', sandbox", `connect-src 'self' ${KEY_QUESTION_ADDRESS}; default-src 'self', sandbox`],
])('of the policy %j nothing changes but that keys can be asked about', (policy, served) => {
  expect(allowKeyQuestions(policy)).toBe(served);
});
