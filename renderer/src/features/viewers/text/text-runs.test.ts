import { expect, test } from 'vitest';
import { renderTextWithHighlights } from './text-runs.ts';

/** Cited runs in brackets, blocks with a line between. */
function outline(text: string, ...ranges: [number, number][]): string {
  const blocks = renderTextWithHighlights(
    text,
    ranges.map(([start_byte, end_byte]) => ({ start_byte, end_byte })),
  );
  return blocks
    .map((runs) => runs.map(({ text, isCited }) => (isCited ? `[${text}]` : text)).join(''))
    .join('\n');
}

test.each([
  ['none', [], 'abcdef'],
  ['one', [[1, 3]], 'a[bc]def'],
  [
    'overlapping, within each other and touching',
    [
      [0, 2],
      [1, 4],
      [2, 3],
      [4, 5],
    ],
    '[abcde]f',
  ],
  [
    'apart, in any order',
    [
      [5, 6],
      [0, 1],
    ],
    '[a]bcde[f]',
  ],
] as [string, [number, number][], string][])(
  'marks each cited stretch once: %s',
  (_name, ranges, expected) => {
    expect(outline('abcdef', ...ranges)).toBe(expected);
  },
);

test('a long text comes in blocks of whole lines, and a passage goes on from one to the next', () => {
  const line = `${'x'.repeat(99)}\n`;
  const text = line.repeat(250);
  expect(outline(text)).toBe(text);
  expect(renderTextWithHighlights(text, []).length).toBeGreaterThan(1);
  const runs = renderTextWithHighlights(text, [{ start_byte: 50, end_byte: text.length - 50 }]).flat();
  expect(runs.map(({ isCited }) => isCited)).toEqual([false, true, true, true, false]);
});

test.each(['😀', 'some words '])('an endless line of "%s" is cut without losing any of it', (words) => {
  const text = `:${words.repeat(50_000 / words.length)}`;
  const blocks = renderTextWithHighlights(text, []).map((runs) => runs.map((run) => run.text).join(''));
  expect(blocks.join('')).toBe(text);
  expect(Math.max(...blocks.map(({ length }) => length))).toBeLessThanOrEqual(20_000);
  for (const block of blocks.slice(0, -1)) expect(block).toMatch(/[😀 ]$/u);
});
