import { expect, test } from 'vitest';
import { findLines, readLines } from './page-lines.ts';

/** Lines of a page in letters of equal width. Two blanks are a gap as narrow as tables have them. */
function read(page: string) {
  const lines = page.split('\n').flatMap((line, i) =>
    [...line.matchAll(/\S+( \S+)*/g)].map(({ 0: text, index }) => ({
      text,
      x: 5 * index,
      y: 16 * i,
      width: 5 * text.length,
      height: 11,
    })),
  );
  return readLines(findLines(lines)).map(({ text, quotes, columns }) => (quotes ? [quotes, columns] : text));
}

test('the cells of a table stand in its columns, also beside empty ones', () => {
  const table = `
Item               Colour  Pieces  Price
Kettle, long name  red         12  39.90
Toaster                         3  59.00
Spare parts
Filter             white            4.20
                                   98.90
Freight is charged by weight.`;
  expect(read(table.trim())).toEqual([
    [['Item', 'Colour', 'Pieces', 'Price'], undefined],
    [['Kettle, long name', 'red', '12', '39.90'], undefined],
    [
      ['Toaster', '3', '59.00'],
      [0, 2, 3],
    ],
    [['Spare parts'], undefined],
    [
      ['Filter', 'white', '4.20'],
      [0, 1, 3],
    ],
    [['98.90'], [3]],
    'Freight is charged by weight.',
  ]);
});

test('rows whose texts stand below several of the others are a table of their own', () => {
  const [, , third] = read('Name      Town\nAda       Cork\nA long remark     Yes      No');
  expect(third).toEqual([['A long remark', 'Yes', 'No'], undefined]);
});
