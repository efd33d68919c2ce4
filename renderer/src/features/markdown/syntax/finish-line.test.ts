/*
 * Feeds finishLine blocks as they look while being written: half-written links vanish, bold left
 * open gets its two closing stars, stray stars go, and fenced code passes unchanged.
 */
import { expect, test } from 'vitest';
import { finishLine } from './finish-line.ts';

test.each([
  ['Six months.[1](cite:a', 'Six months.'],
  ['Six months.[1]', 'Six months.'],
  ['Six months.[1](cite:a)', 'Six months.[1](cite:a)'],
  ['**Not before', '**Not before**'],
  ['**Not before ', '**Not before**'],
  ['**Not before*', '**Not before**'],
  ['**Not before**', '**Not before**'],
  ['**Not** and **', '**Not** and'],
  ['- one\n- **two', '- one\n- **two**'],
  ['```\na[0] = **', '```\na[0] = **'],
])('%j shows as %j', (text, shown) => {
  expect(finishLine(text)).toBe(shown);
});
