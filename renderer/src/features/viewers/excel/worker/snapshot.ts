/** A workbook as the grid takes it. Rows and columns count from 0; sizes are pixels, font sizes points. */
export interface WorkbookSnapshot {
  id: string;
  name: string;
  sheetOrder: string[];
  sheets: Record<string, SheetSnapshot>;
}

export interface SheetSnapshot {
  id: string;
  name: string;
  hidden?: 1;
  rowCount: number;
  columnCount: number;
  cellData: Record<number, Record<number, CellSnapshot>>;
  mergeData?: CellArea[];
  columnData?: Record<number, { w?: number; hd?: 1 }>;
  rowData?: Record<number, { h?: number; hd?: 1 }>;
  defaultColumnWidth: number;
  defaultRowHeight: number;
}

export interface CellArea {
  startRow: number;
  startColumn: number;
  endRow: number;
  endColumn: number;
}

/** `t` is 2 for numbers and 1 for all else. */
export interface CellSnapshot {
  v?: CellValue;
  t?: 1 | 2;
  s?: CellStyle;
}

export type CellValue = string | number | boolean;

export interface CellStyle {
  ff?: string;
  fs?: number;
  bl?: 1;
  it?: 1;
  ul?: { s: 1 };
  st?: { s: 1 };
  cl?: Colour;
  bg?: Colour;
  /** Left, centre, right. */
  ht?: 1 | 2 | 3;
  /** Top, middle, bottom. */
  vt?: 1 | 2 | 3;
  /** Wraps. */
  tb?: 3;
  bd?: Partial<Record<'t' | 'b' | 'l' | 'r', { s: number; cl: Colour }>>;
  /** How a number is written. */
  n?: { pattern: string };
}

export interface Colour {
  rgb: string;
}

export function workbookOf(sheets: readonly SheetSnapshot[]): WorkbookSnapshot {
  return {
    id: 'workbook-1',
    name: 'Workbook',
    sheetOrder: sheets.map(({ id }) => id),
    sheets: Object.fromEntries(sheets.map((sheet) => [sheet.id, sheet])),
  };
}
