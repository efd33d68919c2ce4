import { type CellObject, read, utils } from '@e965/xlsx';
import { readTextTable, type TextFormat } from '#shared/service-api/text-table.ts';
import { repackPlainly } from '../archive.ts';
import { MAX_ROWS, readOutRows } from '../table-rows.ts';
import type { Passage, ProcessedDocument } from '../types.ts';

const SHEET_END = '</sheetData>';

/** Of a sheet. Longer ones would make the search for all other documents slow. */
export interface Sheet {
  name: string;
  /** The texts of the cells, each as one line. Of a very long sheet those at its beginning. */
  rows: string[][];
  rowCount: number;
}

/** A workbook, or a table that is saved as text. */
export function readSheets(bytes: Buffer, textFormat?: TextFormat, maxRows = MAX_ROWS): Sheet[] {
  const table = readTextTable(bytes, textFormat);
  if (table) {
    const rowCount = table.rows.findLastIndex((row) => row.some(Boolean)) + 1;
    const rows = table.rows.slice(0, Math.min(rowCount, maxRows)).map((row) => row.map(oneLine));
    return [{ name: 'Sheet1', rows, rowCount }];
  }
  const isZip = bytes[0] === 0x50;
  const unpacked = isZip ? repackPlainly(bytes) : bytes;
  const { Sheets, SheetNames } = read(unpacked, {
    type: 'buffer',
    dense: true,
    cellHTML: false,
    cellFormula: false,
    sheetRows: maxRows + 1,
  });
  return SheetNames.map((name) => {
    const sheet = Sheets[name];
    const cells = sheet?.['!data'] ?? [];
    const rows = Array.from(cells.slice(0, maxRows), (row) => Array.from(row ?? [], textOf));
    if (cells.length <= maxRows) return { name, rows, rowCount: cells.length };
    // How far it goes on most workbooks say themselves.
    const stated = lastRowOf(sheet?.['!fullref']);
    return {
      name,
      rows,
      rowCount: stated > cells.length ? stated : Math.max(cells.length, lastRowIn(unpacked)),
    };
  });
}

export function readSpreadsheet(bytes: Buffer, textFormat?: TextFormat): ProcessedDocument {
  const sheets = readSheets(bytes, textFormat);
  const rowCount = Math.max(0, ...sheets.map((sheet) => sheet.rowCount));
  const error_params = { MAX_ROWS, ROW_COUNT: rowCount };
  return {
    passages: readPassages(sheets),
    ...(rowCount > MAX_ROWS && { remark: { error_key: 'RowsLeftOut', error_params } }),
  };
}

function readPassages(sheets: readonly Sheet[]): Passage[] {
  return sheets.flatMap(({ name, rows }, i) => {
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

/** Of the longest sheet, whose last row stands before its end. */
function lastRowIn(unpacked: Uint8Array): number {
  const parts = Buffer.from(unpacked.buffer, unpacked.byteOffset, unpacked.length);
  let last = 0;
  for (let end = parts.indexOf(SHEET_END); end >= 0; end = parts.indexOf(SHEET_END, end + 1)) {
    const start = parts.lastIndexOf('<row ', end);
    const [, row] = /^<row [^>]*?\br="(\d+)"/.exec(parts.toString('latin1', start, start + 500)) ?? [];
    last = Math.max(last, Number(row ?? 0));
  }
  return last;
}

function lastRowOf(range = 'A1'): number {
  return utils.decode_range(range).e.r + 1;
}

function textOf(cell?: CellObject): string {
  return cell?.v === undefined ? '' : oneLine(utils.format_cell(cell));
}

function oneLine(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}
