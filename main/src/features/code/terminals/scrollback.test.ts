import { expect, test } from 'vitest';
import { Scrollback } from './scrollback.ts';

test('the text for a new page keeps colours, but has no queries to answer again', () => {
  const scrollback = new Scrollback();
  scrollback.add('\x1b[31mred\x1b[0m\x1b[c\x1b[>c\x1b[6n\x1b[?2026$p\x1b]11;?\x07\x1b]0;title\x07');
  expect(scrollback.text).toBe('\x1b[31mred\x1b[0m\x1b]0;title\x07');
});

test('only the latest lines are kept, without a partial line at the start', () => {
  const scrollback = new Scrollback();
  for (let i = 0; i < 100_000; i++) scrollback.add(`line ${i}\n`);
  const lines = scrollback.text.split('\n');
  expect(lines.length).toBeLessThan(20_000);
  expect(lines.filter((line) => line && !/^line \d+$/.test(line))).toEqual([]);
  expect(lines.at(-2)).toBe('line 99999');
});
