import { type CellObject, read, utils } from '@e965/xlsx';
import { readTextTable, type TextFormat } from '#shared/service-api/text-table.ts';
import { repackPlainly } from '../archive.ts';
import { readOutRows } from '../table-rows.ts';
import type { Passage } from '../types.ts';

const MAX_ROWS = 100_000;

export interface Sheet {
  name: string;
  /** The texts of the cells, each as one line. */
  rows: string[][];
}

/** A workbook, or a table that is saved as text. */
export function readSheets(bytes: Buffer, textFormat?: TextFormat): Sheet[] {
  const table = readTextTable(bytes, textFormat);
  if (table) {
    checkLength(table.rows.length);
    return [{ name: 'Sheet1', rows: table.rows.map((row) => row.map(oneLine)) }];
  }
  const isZip = bytes[0] === 0x50;
  const { Sheets, SheetNames } = read(isZip ? repackPlainly(bytes) : bytes, {
    type: 'buffer',
    dense: true,
    cellHTML: false,
    cellFormula: false,
    sheetRows: MAX_ROWS + 1,
  });
  return SheetNames.map((name) => {
    const cells = Sheets[name]?.['!data'] ?? [];
    checkLength(cells.length);
    return { name, rows: Array.from(cells, (row) => Array.from(row ?? [], textOf)) };
  });
}

export function readSpreadsheet(bytes: Buffer, textFormat?: TextFormat): Passage[] {
  return readSheets(bytes, textFormat).flatMap(({ name, rows }, i) => {
    const passages = readOutRows(rows).map(({ index, ...row }): Passage => {
      const filled = (rows[index] ?? []).flatMap((cell, column) => (cell ? [column + 1] : []));
      const range = {
        sheet_name: name,
        row_start: index + 1,
        column_start: filled[0] ?? 1,
        row_end: index + 1,
        column_end: filled.at(-1) ?? 1,
      };
      return { ...row, pageNumber: i + 1, place: { kind: 'cell_range', range } };
    });
    const [first] = passages;
    return first ? [{ ...first, text: name, isHeading: true }, ...passages] : [];
  });
}

function checkLength(rows: number): void {
  if (rows > MAX_ROWS) throw new Error('The table is too long');
}

function textOf(cell?: CellObject): string {
  return cell?.v === undefined ? '' : oneLine(utils.format_cell(cell));
}

function oneLine(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}
