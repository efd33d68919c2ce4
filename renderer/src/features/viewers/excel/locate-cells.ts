/*
 * Finds the cells that a citation points to and names them for the reader. Citations count rows
 * and columns from 1, while areas count from 0 and include both ends: `locateCells` converts in
 * one direction and `describeCells` in the other. Undefined means that the citation leads nowhere
 * in this workbook.
 */
import type { CitationTarget } from '../passage/citation-target.ts';
import { columnLetters } from './kit/column-letters.ts';
import type { CitedCells } from './kit/passage-mark.ts';
import type { SheetSnapshot, WorkbookSnapshot } from './worker/snapshot.ts';

/** The cells that a citation means: its range or, without one, the row that holds what it quotes. */
export function locateCells(workbook: WorkbookSnapshot, citation: CitationTarget): CitedCells | undefined {
  const { cellRange, number } = citation;
  const sheets = workbook.sheetOrder.flatMap((id) => workbook.sheets[id] ?? []);
  if (!cellRange) return findQuotes(sheets, citation);
  const sheet = sheets.find(({ name }) => name === cellRange.sheet_name);
  // Otherwise the cut end would lie before the start: row 101 of 100 would give `startRow` 100 and
  // `endRow` 99.
  if (!sheet || cellRange.row_start > sheet.rowCount || cellRange.column_start > sheet.columnCount) return;
  const area = {
    startRow: cellRange.row_start - 1,
    startColumn: cellRange.column_start - 1,
    // Whole rows and columns end with the grid.
    endRow: Math.min(cellRange.row_end, sheet.rowCount) - 1,
    endColumn: Math.min(cellRange.column_end, sheet.columnCount) - 1,
  };
  return { sheetId: sheet.id, area, number };
}

/** As the grid's own margins name them. */
export function describeCells(workbook: WorkbookSnapshot, { sheetId, area }: CitedCells) {
  const { startRow, startColumn, endRow, endColumn } = area;
  // A single row with index 3 reads 4, and rows 3 to 5 read 4–6.
  const span = (first: string | number, last: string | number) =>
    first === last ? first : `${first}–${last}`;
  return {
    sheet: workbook.sheets[sheetId]?.name,
    rows: span(startRow + 1, endRow + 1),
    columns: span(columnLetters(startColumn + 1), columnLetters(endColumn + 1)),
  };
}

function findQuotes(
  sheets: readonly SheetSnapshot[],
  { quotes, pageNumber, number }: CitationTarget,
): CitedCells | undefined {
  // Repeated quotes count once and empty ones not at all, as they would match empty cells.
  const wanted = new Set(quotes.map(comparable).filter(Boolean));
  if (wanted.size === 0) return undefined;
  const cited = sheets[pageNumber - 1];
  // The sheet of the cited page goes first. If it lacks the quotes or doesn't exist, the sheets
  // are searched in order.
  for (const sheet of cited ? [cited, ...sheets] : sheets) {
    for (const [row, cells] of Object.entries(sheet.cellData)) {
      // Number-like keys come in ascending order, so the first and last match are the outermost
      // columns of the area.
      const columns = Object.entries(cells).filter(([, { v }]) => wanted.has(comparable(v)));
      // Counts different texts, not cells: if 5 and 7 are wanted, a row with 5 twice has only one
      // of them and is passed over.
      if (new Set(columns.map(([, { v }]) => comparable(v))).size < wanted.size) continue;
      const area = {
        startRow: Number(row),
        startColumn: Number(columns[0]?.[0]),
        endRow: Number(row),
        endColumn: Number(columns.at(-1)?.[0]),
      };
      return { sheetId: sheet.id, area, number };
    }
  }
  return undefined;
}

/** Removes thousands separators, which a quote may have and the file not. */
function comparable(value: unknown): string {
  // `1,234` and `1 234` both become `1234`.
  return String(value ?? '').replace(/[\s,]/g, '');
}
