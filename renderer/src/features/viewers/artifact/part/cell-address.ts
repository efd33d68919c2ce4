/*
 * Translates between typed cell addresses and areas whose rows and columns count from 1, with the
 * start never after the end.
 */
import type { CellRange } from '#shared/service-api/cell-range.ts';
import { columnLetters } from '../../excel/kit/column-letters.ts';

export type CellArea = Omit<CellRange, 'sheet_name'>;

/** Reads an address such as "B2" or "B2:C10", in any letter case and from any corner. */
export function parseCellAddress(text: string): CellArea | undefined {
  // Spaces and dollar signs go first, so "$B$2" reads as B2. Without a match there are no corners,
  // and the result is undefined.
  const [, ...corners] =
    /^([A-Z]{1,3})([1-9]\d{0,6})(?::([A-Z]{1,3})([1-9]\d{0,6}))?$/i.exec(text.replace(/[\s$]/g, '')) ?? [];
  // A single cell is its own opposite corner.
  const [column, row, otherColumn = column, otherRow = row] = corners;
  if (!column || !row || !otherColumn) return undefined;
  const columns = [columnNumber(column), columnNumber(otherColumn)];
  const rows = [Number(row), Number(otherRow)];
  return {
    row_start: Math.min(...rows),
    row_end: Math.max(...rows),
    column_start: Math.min(...columns),
    column_end: Math.max(...columns),
  };
}

export function cellAddressOf({ row_start, row_end, column_start, column_end }: CellArea): string {
  const first = `${columnLetters(column_start)}${row_start}`;
  const last = `${columnLetters(column_end)}${row_end}`;
  return first === last ? first : `${first}:${last}`;
}

/**
 * Reads the letters as digits from 1 to 26: AB is 1 * 26 + 2 = 28.
 */
function columnNumber(letters: string): number {
  return [...letters.toUpperCase()].reduce((number, letter) => number * 26 + letter.charCodeAt(0) - 64, 0);
}
