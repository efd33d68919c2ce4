import { type CellObject, read, utils, type WorkSheet } from '@e965/xlsx';
import { repackPlainly } from '../archive.ts';
import { readOutRows } from '../table-rows.ts';
import type { Passage } from '../types.ts';

const MAX_ROWS = 100_000;
const options = { dense: true, cellHTML: false, cellFormula: false, sheetRows: MAX_ROWS } as const;

/** Fields separated by commas or tabs. */
export function readSeparatedText(text: string, separator: ',' | '\t'): Passage[] {
  return readSheets(
    read(text.replace(/^\ufeff/, ''), { ...options, type: 'string', raw: true, FS: separator }).Sheets,
  );
}

export function readWorkbook(bytes: Uint8Array): Passage[] {
  const isZip = bytes[0] === 0x50 && bytes[1] === 0x4b;
  return readSheets(read(isZip ? repackPlainly(bytes) : bytes, { ...options, type: 'buffer' }).Sheets);
}

function readSheets(sheets: Record<string, WorkSheet>): Passage[] {
  return Object.entries(sheets).flatMap(([sheet_name, sheet], i) => {
    // Set where rows were left out.
    if (sheet['!fullref']) throw new Error('The table is too long');
    const cells = sheet['!data'] ?? [];
    const rows = Array.from(cells, (row) => Array.from(row ?? [], textOf));
    const passages = readOutRows(rows).map(({ index, ...row }): Passage => {
      const filled = (rows[index] ?? []).flatMap((cell, column) => (cell ? [column + 1] : []));
      const range = {
        sheet_name,
        row_start: index + 1,
        column_start: filled[0] ?? 1,
        row_end: index + 1,
        column_end: filled.at(-1) ?? 1,
      };
      return { ...row, pageNumber: i + 1, place: { kind: 'cell_range', range } };
    });
    const [first] = passages;
    return first ? [{ ...first, text: sheet_name, isHeading: true }, ...passages] : [];
  });
}

function textOf(cell?: CellObject): string {
  if (cell?.v === undefined) return '';
  return utils.format_cell(cell).replace(/\s+/g, ' ').trim();
}
