import type { CellArea, CellSnapshot, CellStyle, CellValue, SheetSnapshot } from './snapshot.ts';
import { rowHeightToPixels, textToPixels } from './units.ts';

const DEFAULT_COLUMN_WIDTH = 73;
const WIDEST_NUMBER = 160;
const LEAST_ROWS = 100;
const LEAST_COLUMNS = 26;

/** Gathers the cells of a sheet, which is as large as what it holds: files declare a million rows for ten. */
export class SheetBuilder {
  readonly #cells: SheetSnapshot['cellData'] = {};
  readonly #rowHeights: Record<number, { h: number }> = {};
  readonly #columnWidths: Record<number, { w: number }> = {};
  /** By column, as written. */
  readonly #longestNumbers: string[] = [];
  #lastRow = 0;
  #lastColumn = 0;

  addCell(row: number, column: number, value: CellValue | undefined, style: CellStyle | undefined): void {
    if (value === undefined && !style) return;
    const cell: CellSnapshot = {};
    if (value !== undefined) {
      cell.v = value;
      cell.t = typeof value === 'number' ? 2 : 1;
      if (typeof value === 'number') this.#measure(column, String(value));
    }
    if (style) cell.s = style;
    this.#cells[row] ??= {};
    this.#cells[row][column] = cell;
    this.#lastRow = Math.max(this.#lastRow, row);
    this.#lastColumn = Math.max(this.#lastColumn, column);
  }

  setRowHeight(row: number, pixels: number | undefined): void {
    if (pixels) this.#rowHeights[row] = { h: pixels };
  }

  setColumnWidth(column: number, pixels: number): void {
    if (pixels > 0) this.#columnWidths[column] = { w: pixels };
  }

  #measure(column: number, digits: string): void {
    if (digits.length > (this.#longestNumbers[column]?.length ?? 0)) this.#longestNumbers[column] = digits;
  }

  /** A number that does not fit is rounded beyond use. Columns without a width of their own make room. */
  #fitNumbers(): void {
    this.#longestNumbers.forEach((digits, column) => {
      const width = Math.min(textToPixels(digits), WIDEST_NUMBER);
      if (!this.#columnWidths[column] && width > DEFAULT_COLUMN_WIDTH) this.setColumnWidth(column, width);
    });
  }

  build({ id, name, merges, defaultRowPoints }: SheetFrame): SheetSnapshot {
    this.#fitNumbers();
    return {
      id,
      name,
      rowCount: Math.max(this.#lastRow + 50, LEAST_ROWS),
      columnCount: Math.max(this.#lastColumn + 10, LEAST_COLUMNS),
      cellData: this.#cells,
      ...(merges.length > 0 && { mergeData: merges }),
      ...(hasEntries(this.#columnWidths) && { columnData: this.#columnWidths }),
      ...(hasEntries(this.#rowHeights) && { rowData: this.#rowHeights }),
      defaultColumnWidth: DEFAULT_COLUMN_WIDTH,
      defaultRowHeight: rowHeightToPixels(defaultRowPoints),
    };
  }
}

interface SheetFrame {
  id: string;
  name: string;
  merges: CellArea[];
  defaultRowPoints?: number;
}

function hasEntries(record: object): boolean {
  return Object.keys(record).length > 0;
}
