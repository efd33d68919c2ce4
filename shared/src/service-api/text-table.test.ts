import { createMultibyteEncoder } from '@exodus/bytes/multi-byte.js';
import { expect, test } from 'vitest';
import { readTextTable } from './text-table.ts';

const webPage = `<html xmlns:x="urn:schemas-microsoft-com:office:excel"><head>
  <meta charset="euc-kr"><title>x</title><style>td { mso-number-format: "\\@" }</style></head>
  <body><h3>거래처 목록</h3><!-- a, b --><table><tr><th colspan="2">거래처</th><th>금액</th></tr>
  <tr><td rowspan=2>한빛 &amp; 상사</td><td>01012345678</td><td>1,234,000</td></tr>
  <tr><td>1-2<br>둘째 줄</td><td><table><tr><td>안</td><td>쪽</td></tr></table></td></tr></table>
  <table><tr><td>합계<td>12.50%</table></body></html>`;

test('HTML saved as a workbook is read as a table', () => {
  expect(readTextTable(createMultibyteEncoder('euc-kr')(webPage))).toEqual({
    rows: [
      ['거래처 목록'],
      ['거래처', undefined, '금액'],
      ['한빛 & 상사', '01012345678', '1,234,000'],
      [undefined, '1-2\n둘째 줄', '안 쪽'],
      ['합계', '12.50%'],
    ],
    merges: [
      { startRow: 1, startColumn: 0, endRow: 1, endColumn: 1 },
      { startRow: 2, startColumn: 0, endRow: 3, endColumn: 0 },
    ],
  });
});

test.each([
  ['이름\t전화\n김\t010', undefined, ['이름', '전화'], ['김', '010']],
  // Other formats begin like these.
  ['TABLE,ID\n1,<b>', 'csv', ['TABLE', 'ID'], ['1', '<b>']],
  ['<b>;"a;\nb"\n1;2', 'csv', ['<b>', 'a;\nb'], ['1', '2']],
  ['Teil;Preis\nDichtung;31,50\n', 'csv', ['Teil', 'Preis'], ['Dichtung', '31,50'], ['']],
  ['1,5;2,5;3,5\n4,5;5,5;6,5', 'csv', ['1,5', '2,5', '3,5'], ['4,5', '5,5', '6,5']],
  ['Teil\t31,50\n', undefined, ['Teil', '31,50'], ['']],
  [
    'Price; net,Part\n1;2,Seal\n3,Ring\n',
    'csv',
    ['Price; net', 'Part'],
    ['1;2', 'Seal'],
    ['3', 'Ring'],
    [''],
  ],
  ['sep=|\na|b\n1|2', 'csv', ['a', 'b'], ['1', '2']],
  ['a,b\t2\n3\t4', 'tsv', ['a,b', '2'], ['3', '4']],
] as const)('%j is read as it is written', (text, format, ...rows) => {
  expect(readTextTable(Buffer.from(text), format)?.rows).toEqual(rows);
});

test('spans are limited to the size of a sheet', () => {
  const page = '<table><tr><td colspan=1e9 rowspan=1e9>a<td>b</table>';
  expect(readTextTable(Buffer.from(page))).toMatchObject({
    rows: [['a']],
    merges: [{ endRow: 1_048_575, endColumn: 16_383 }],
  });
});
