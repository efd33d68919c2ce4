/*
 * Turns requests about sheets and cells into calls on the workbook that is active in the kit.
 * `createSheetControl` keeps no sheet between calls: lookups by id, name or index go through the
 * current workbook each time. Its methods run inside `attempt`, which logs a failure and returns a
 * fallback. Activation ends in `showSheet`, which first reveals a hidden sheet.
 */
import type { FWorksheet } from '@univerjs/preset-sheets-core';
import type { FUniver } from '@univerjs/presets';
import { areaLog } from '#shared/log/area-log.ts';
import type { CellRange } from '#shared/service-api/cell-range.ts';
import { columnLetters } from './column-letters.ts';
import { selectedRange, selectedValues } from './selected-cells.ts';

const log = areaLog('ExcelViewer');

export interface SheetEntry {
  id: string;
  name: string;
  order: number;
  isHidden?: true;
}

/** Rows, columns and the index count from 1. Without a name or index it is the first sheet. */
interface RangeAddress {
  sheetName?: string;
  sheetIndex?: number;
  columnStart: number;
  rowStart: number;
  columnEnd: number;
  rowEnd: number;
}

/** Navigates an open workbook. Calls never throw: what can't be done is logged. */
export interface SheetControl {
  /** The index counts from 0. */
  activateSheet(sheet: { id: string } | { index: number }): void;
  /** Selects the range and scrolls to its first cell. */
  activateRange(range: RangeAddress): void;
  getActiveSheetId(): string | undefined;
  getActiveSheetIndex(): number | undefined;
  getAllSheets(): SheetEntry[];
  getSelectedRange(): CellRange | undefined;
  /** What the selected cells contain. */
  getSelectedValues(): string[][] | undefined;
}

export function createSheetControl(api: FUniver): SheetControl {
  // Without an active workbook the list is empty, so lookups find nothing and the methods fall
  // back quietly.
  const sheets = () => api.getActiveWorkbook()?.getSheets() ?? [];
  const activeId = () => api.getActiveWorkbook()?.getActiveSheet().getSheetId();
  // Leaves the sheet alone if it is active already, and accepts undefined from a lookup without a
  // match.
  const activate = (sheet: FWorksheet | undefined) => {
    if (sheet && sheet.getSheetId() !== activeId()) showSheet(api, sheet);
  };
  return {
    activateSheet: (sheet) =>
      attempt('activateSheet', undefined, () =>
        activate(
          'id' in sheet ? sheets().find((one) => one.getSheetId() === sheet.id) : sheets()[sheet.index],
        ),
      ),
    activateRange: ({ sheetName, sheetIndex = 1, ...range }) =>
      attempt('activateRange', undefined, () => {
        // A name wins over an index. The index counts from 1 but the list from 0, so 3 means
        // `sheets()[2]`, while 0 or less is raised to 1, the first sheet.
        const sheet =
          sheetName === undefined
            ? sheets()[Math.max(1, sheetIndex) - 1]
            : sheets().find((one) => one.getSheetName() === sheetName);
        if (!sheet) return;
        // Comes before the selection, so that the selected cells and the scrolling are seen on
        // this sheet.
        activate(sheet);
        const cells = sheet.getRange(a1Notation(range));
        api.getActiveWorkbook()?.setActiveRange(cells);
        sheet.scrollToCell(cells.getRow(), cells.getColumn());
      }),
    getActiveSheetId: () => attempt('getActiveSheetId', undefined, activeId),
    getActiveSheetIndex: () =>
      attempt('getActiveSheetIndex', undefined, () => {
        // Hidden sheets count too, so the index agrees with `order` in `getAllSheets`.
        const index = sheets().findIndex((sheet) => sheet.getSheetId() === activeId());
        return index === -1 ? undefined : index;
      }),
    getAllSheets: () =>
      attempt('getAllSheets', [], () =>
        sheets().map((sheet, order) => ({
          id: sheet.getSheetId(),
          name: sheet.getSheetName(),
          order,
          ...(sheet.isSheetHidden() && { isHidden: true }),
        })),
      ),
    getSelectedRange: () => attempt('getSelectedRange', undefined, () => selectedRange(api)),
    getSelectedValues: () => attempt('getSelectedValues', undefined, () => selectedValues(api)),
  };
}

/** Also one that its workbook hides. */
export function showSheet(api: FUniver, sheet: FWorksheet): void {
  if (sheet.isSheetHidden()) sheet.showSheet();
  api.getActiveWorkbook()?.setActiveSheet(sheet);
}

function a1Notation({ columnStart, rowStart, columnEnd, rowEnd }: RangeAddress): string {
  // Rows below 1 are raised to 1: a range from row 0 to row 5 covers rows 1 to 5.
  const cell = (column: number, row: number) => `${columnLetters(column)}${Math.max(1, row)}`;
  return `${cell(columnStart, rowStart)}:${cell(columnEnd, rowEnd)}`;
}

/**
 * Catches only what is thrown while the action runs, so an action must not return a promise whose
 * rejection matters.
 */
function attempt<Result>(name: string, otherwise: Result, action: () => Result): Result {
  try {
    return action();
  } catch (error) {
    log.error(name, error);
    return otherwise;
  }
}
