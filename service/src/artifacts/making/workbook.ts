import { utils } from '@e965/xlsx';
import { layOutPages, type WrittenWorkbook } from './lay-out-pages.ts';
import { toNumber } from './table.ts';

export function toWorkbook(rows: readonly string[][]): WrittenWorkbook {
  const sheet = utils.aoa_to_sheet(rows.map((cells) => cells.map((cell) => plainNumber(cell) ?? cell)));
  sheet['!cols'] = rows[0]?.map(() => ({ wch: 18 }));
  const workbook = utils.book_new();
  utils.book_append_sheet(workbook, sheet, 'Sheet1');
  return layOutPages(workbook);
}

/** Numbers with a unit stay texts, and so do those that begin with a nought, such as telephone numbers. */
function plainNumber(cell: string): number | undefined {
  return /^-?(0|[1-9][\d,]{0,14})(\.\d+)?$/.test(cell) ? toNumber(cell) : undefined;
}

/** The mark at its beginning tells spreadsheet programs that the text is UTF-8. */
export function toSeparatedText(rows: readonly string[][]): string {
  const lines = rows.map((cells) => cells.map(quoted).join(','));
  return `\ufeff${lines.join('\r\n')}\r\n`;
}

function quoted(cell: string): string {
  const text = isFormula(cell) ? `'${cell}` : cell;
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}

/** In any country's way of writing, and with its unit. */
const number = /^[+-]\p{Sc}?\d[\d,.]*\s?[\p{L}%]{0,4}$/u;

/** Spreadsheet programs would carry out what a document's author wrote. The apostrophe makes it a text. */
function isFormula(cell: string): boolean {
  return /^[=@\t\r]/.test(cell) || (/^[+-]/.test(cell) && !number.test(cell));
}
