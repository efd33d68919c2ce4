// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { placeDivider, readRatio } from './split-ratio.ts';

test.each([
  ['0.3', 0.3],
  ['0.95', 0.9],
  ['0', 0.5],
  ['1', 0.5],
  ['half', 0.5],
  ['', 0.5],
])('a stored ratio of "%s" is read as %d', (stored, ratio) => {
  localStorage.setItem('splitViewRatio', stored);
  expect(readRatio()).toBe(ratio);
});

test.each([
  ['both panes keep their smallest width', 100, 1000, 320],
  ['both panes keep their smallest width', 900, 1000, 680],
  ['without room for two it goes anywhere', 100, 600, 100],
  ['without room for two it goes anywhere', 700, 600, 600],
])('%s: %d of %d', (_case, x, width, expected) => {
  expect(placeDivider(x, width)).toBe(expected);
});
