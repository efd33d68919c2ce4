import { expect, test } from 'vitest';
import { PageTextMatcher } from './page-text-matcher.ts';

const search = (items: string[], searchText: string, jitter?: number) =>
  new PageTextMatcher().searchVariants({ items, searchText, jitter })[0];

const long = (letter: string, length: number) => letter.repeat(length);

test.each([
  ['joins items over blanks', ['x', 'Hello', ' ', 'World', 'y'], 'hello, world!', 0, 1, 4, 1],
  ['finds a text too short for the fuzzy search', ['ab', 'cd', 'ef'], 'CD', 0, 1, 2, 1],
  ['forgives what was misread', ['one', 'quarterly rep0rt', 'two'], 'quarterly report', 0, 1, 2, 14 / 15],
  [
    'takes the beginning of a passage that goes on overleaf',
    ['first part'],
    'First part, second part',
    10,
    0,
    1,
    1,
  ],
  ['takes the end of a passage that began before', ['second part'], 'First part, second part', 10, 0, 1, 1],
  ['widens the search around long items', ['a', long('b', 120)], long('b', 100), 10, 1, 2, 100 / 120],
])('%s', (_name, items, searchText, jitter, startIndex, endIndex, score) => {
  expect(search(items, searchText, jitter)).toMatchObject({ startIndex, endIndex, score });
});

test('prefers the run with the words in the right order', () => {
  const items = ['sales 2024', 'sales 2024', 'costs 2023', 'sales 2023', 'costs 2024'];
  expect(search(items, 'sales 2023 costs 2024', 2)).toMatchObject({ startIndex: 3, endIndex: 5, score: 1 });
});

test.each([
  [['text'], ' -- '],
  [['', '...'], 'text'],
  [[], 'text'],
])('%j contains no match for "%s"', (items, searchText) => {
  expect(search(items, searchText)).toMatchObject({ startIndex: -1, endIndex: -1, score: 0, text: '' });
});
