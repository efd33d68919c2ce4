import { expect, test } from 'vitest';
import { findQuotes } from './find-quotes.ts';

const textsOf = (pieces: string[], ...quotes: string[]) =>
  findQuotes(pieces, quotes).map(({ piece, start, end }) => pieces[piece]?.slice(start, end));

test.each([
  [
    'across pieces and line breaks',
    ['The notice is six', ' ', 'months’ written.'],
    ['six months’'],
    ['six', 'months’'],
  ],
  ['in other signs', ['“Six  months’ ﬁne”, he said'], ['"six months\' fine"'], ['“Six  months’ ﬁne”']],
  ['a sum with its currency', ['Revenue', '(£3.2 million)'], ['£3.2 million'], ['(£3.2 million)']],
  [
    'in Korean that is put together differently',
    ['계약 해지는'.normalize('NFD'), '6개월 전'],
    ['해지는 6개월'],
    ['해지는'.normalize('NFD'), '6개월'],
  ],
  [
    'a row by its cells, not by their first places',
    ['29,900', '월', 'GW-200', '29,900', '월 3'],
    ['GW-200', '29,900', '월'],
    ['GW-200', '29,900', '월'],
  ],
  ['what of it is there', ['one two'], ['two', 'three'], ['two']],
  ['nothing', ['one'], ['two', '…', ''], []],
] as [string, string[], string[], string[]][])('finds %s', (_name, pieces, quotes, found) => {
  expect(textsOf(pieces, ...quotes)).toEqual(found);
});
