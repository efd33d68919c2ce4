/*
 * Reads the selection of the active sheet, either as a range counted from 1 or as the displayed
 * text of its cells. selectedValues builds on selectedRange, so both end at the same row and
 * column, and both give undefined when there is no sheet or selection.
 */
import type { FRange } from '@univerjs/preset-sheets-core';
import type { FUniver } from '@univerjs/presets';
import type { CellRange } from '#shared/service-api/cell-range.ts';

/** The selected cells. Of whole rows and columns it is what is filled in. */
export function selectedRange(api: FUniver): CellRange | undefined {
  const sheet = api.getActiveWorkbook()?.getActiveSheet();
  const selected = sheet?.getActiveRange();
  if (!sheet || !selected) return undefined;
  const filled = sheet.getDataRange();
  // With data up to index 9, a selection from 5 to 999 ends at 9; one that starts at 20, beyond
  // the data, keeps its first row or column and ends at 20.
  const last = (end: keyof FRange & ('getLastRow' | 'getLastColumn'), start: number) =>
    Math.max(start, Math.min(selected[end](), filled[end]()));
  const [row, column] = [selected.getRow(), selected.getColumn()];
  return {
    sheet_name: sheet.getSheetName(),
    row_start: row + 1,
    row_end: last('getLastRow', row) + 1,
    column_start: column + 1,
    column_end: last('getLastColumn', column) + 1,
  };
}

/** What can be seen of the selected cells, as it is written. */
export function selectedValues(api: FUniver): string[][] | undefined {
  const sheet = api.getActiveWorkbook()?.getActiveSheet();
  const range = selectedRange(api);
  if (!sheet || !range) return undefined;
  const [row, column] = [range.row_start - 1, range.column_start - 1];
  const visible = sheet.getSheet();
  // The ends count from 1 and the starts from 0, so their difference is the number of cells: rows
  // 3 to 5 give 5 - 2 = 3.
  return sheet
    .getRange(row, column, range.row_end - row, range.column_end - column)
    .getDisplayValues()
    .filter((_, i) => visible.getRowVisible(row + i))
    .map((cells) => cells.filter((_, i) => visible.getColVisible(column + i)));
}
