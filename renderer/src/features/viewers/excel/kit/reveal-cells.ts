import type { FWorksheet } from '@univerjs/preset-sheets-core';
import type { FUniver } from '@univerjs/presets';
import type { CellArea } from '../worker/snapshot.ts';
import { readToken } from './paper-colours.ts';
import type { CitedCells } from './passage-mark.ts';
import { selectedRange } from './selected-cells.ts';
import { showSheet } from './sheet-control.ts';

const PLACE_IN_PANE = 1 / 3;

/**
 * Brings the cells to a third of the pane's height: by scrolling when they are near, so that the reader sees the way,
 * else at once. The first one is selected, to go on from with the keyboard.
 */
export function revealCells(api: FUniver, { sheetId, area }: CitedCells, pane: HTMLElement): void {
  const workbook = api.getActiveWorkbook();
  const sheet = workbook?.getSheetBySheetId(sheetId);
  if (!workbook || !sheet) return;
  const isOtherSheet = workbook.getActiveSheet().getSheetId() !== sheetId;
  if (isOtherSheet) showSheet(api, sheet);
  showHidden(sheet, area);
  // Only one cell, since the kit searches within a selection of several.
  workbook.setActiveRange(sheet.getRange(area.startRow, area.startColumn));
  scrollTo(sheet, area, pane, isOtherSheet);
}

export function selectCells(api: FUniver, area: CellArea, pane: HTMLElement): void {
  const workbook = api.getActiveWorkbook();
  const sheet = workbook?.getActiveSheet();
  if (!sheet) return;
  const { startRow, startColumn } = area;
  // A range may end beyond the last row, so that people don't have to count rows.
  const endRow = Math.min(area.endRow, sheet.getMaxRows() - 1);
  const endColumn = Math.min(area.endColumn, sheet.getMaxColumns() - 1);
  if (startRow > endRow || startColumn > endColumn) return;
  const { row_start, row_end, column_start, column_end } = selectedRange(api) ?? {};
  const selected = [row_start, row_end, column_start, column_end];
  // Cells that the user has just selected stay where they are.
  if (`${selected}` === `${[startRow + 1, endRow + 1, startColumn + 1, endColumn + 1]}`) return;
  workbook?.setActiveRange(
    sheet.getRange(startRow, startColumn, endRow - startRow + 1, endColumn - startColumn + 1),
  );
  scrollTo(sheet, area, pane, false);
}

/** Shows cited rows and columns that the workbook hides. */
function showHidden(sheet: FWorksheet, area: CellArea): void {
  const cells = sheet.getSheet();
  for (const { startRow, endRow } of cells.getHiddenRows(area.startRow, area.endRow))
    sheet.showRows(startRow, endRow - startRow + 1);
  for (const { startColumn, endColumn } of cells.getHiddenCols(area.startColumn, area.endColumn))
    sheet.showColumns(startColumn, endColumn - startColumn + 1);
}

function scrollTo(
  sheet: FWorksheet,
  { startRow, startColumn }: CellArea,
  { clientWidth, clientHeight }: HTMLElement,
  isOtherSheet: boolean,
): void {
  const { rowHeightAccumulation: rowEnds = [], columnWidthAccumulation: columnEnds = [] } =
    sheet.getSkeleton() ?? {};
  const wantedTop = (rowEnds[startRow - 1] ?? 0) - clientHeight * PLACE_IN_PANE;
  const topRow = rowEnds.findIndex((end) => end > wantedTop);
  const isInFirstColumns = (columnEnds[startColumn] ?? 0) < clientWidth * (1 - PLACE_IN_PANE);
  const shownTop = rowEnds[sheet.getScrollState().sheetViewStartRow - 1] ?? 0;
  const isNear = !isOtherSheet && Math.abs(wantedTop - shownTop) < 1.5 * clientHeight;
  const duration = Number.parseFloat(readToken('--duration-slow'));
  sheet.scrollToCell(Math.max(0, topRow), isInFirstColumns ? 0 : startColumn, isNear ? duration : 0);
}
