import { distance } from 'fastest-levenshtein';
import { expect, test } from 'vitest';
import { FileNameMatcher } from './file-name-matcher.ts';

const search = (items: string[], searchText: string, options = {}) =>
  new FileNameMatcher().searchVariants({ items, searchText, ...options });

test.each([
  ['Résumé final.docx', 'resume', 1],
  ['분기 보고서.pdf', '보고ㅅ', 1],
  ['report 2024.pdf', 'reprot', 1 - 2 / 6],
  ['a-b.txt', 'a', undefined],
  ['a-b.txt', '..--', undefined],
  ['...', 'ab', undefined],
])('%s scores for "%s": %d', (name, searchText, score) => {
  expect(search([name], searchText)[0]?.score).toBe(score);
});

test('sorted by score, stable, without results below the threshold', () => {
  const items = ['abxx', 'none', 'abcx', 'abcd', 'xabcd'];
  expect(search(items, 'abcd').map(({ index }) => index)).toEqual([3, 4, 2, 0]);
  expect(search(items, 'abcd', { limit: 1 }).map(({ index }) => index)).toEqual([3]);
  expect(search(items, 'abcd', { threshold: 0.75 }).map(({ index }) => index)).toEqual([3, 4, 2]);
});

test('skipped names could not have matched', () => {
  const words = ['report', 'Q3', '보고서', '예산안', 'draft', '최종', 'meeting notes', 'x'];
  const items = Array.from({ length: 512 }, (_, index) =>
    [index & 7, (index >> 3) & 7, (index >> 6) & 7].map((word) => words[word]).join(' '),
  );
  const queries = [
    'reprot',
    '보거서',
    'q4 draft',
    'notesmeeting',
    '예산안 최종 보고서 meeting notes draft',
    'zz',
  ];
  for (const query of queries) {
    expect(search(items, query)).toEqual(compareWithEveryPart(items, query));
  }
});

function compareWithEveryPart(items: string[], searchText: string) {
  const query = fold(searchText);
  const scoreOf = (name: string) => {
    if (name.includes(query)) return 1;
    let score = 0;
    for (let length = query.length - 1; length <= query.length + 2; length++) {
      for (let start = 0; start + length <= name.length; start++) {
        const part = name.slice(start, start + length);
        score = Math.max(score, 1 - distance(part, query) / Math.max(length, query.length));
      }
    }
    return score;
  };
  return items
    .map((text, index) => ({ index, method: 'levenshtein', score: scoreOf(fold(text)), text }))
    .filter(({ score }) => score >= 0.45)
    .sort((a, b) => b.score - a.score || a.index - b.index)
    .slice(0, 30);
}

function fold(text: string): string {
  return text
    .normalize('NFKD')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, '');
}
