import type { SheetSnapshot, WorkbookSnapshot } from './snapshot.ts';

/** The number of cells that a page can receive within one frame. */
const CELLS_PER_PART = 20_000;

/** Some rows of a sheet. */
export interface CellPart {
  sheetId: string;
  rows: SheetSnapshot['cellData'];
}

/** Takes the cells out of a workbook, to be sent ahead in parts: all at once they would hold up the page. */
export function* takeCells({ sheets }: WorkbookSnapshot): Generator<CellPart> {
  for (const [sheetId, sheet] of Object.entries(sheets)) {
    const { cellData } = sheet;
    sheet.cellData = {};
    let rows: CellPart['rows'] = {};
    let count = 0;
    for (const row in cellData) {
      const cells = cellData[row] ?? {};
      rows[row] = cells;
      count += Object.keys(cells).length;
      if (count < CELLS_PER_PART) continue;
      yield { sheetId, rows };
      rows = {};
      count = 0;
    }
    if (count > 0) yield { sheetId, rows };
  }
}

/** Gathers the parts as they come, and puts them into their workbook at the end. */
export class CellCollector {
  readonly #cells: Record<string, SheetSnapshot['cellData']> = {};

  add({ sheetId, rows }: CellPart): void {
    this.#cells[sheetId] = Object.assign(this.#cells[sheetId] ?? {}, rows);
  }

  putInto({ sheets }: WorkbookSnapshot): void {
    for (const [sheetId, cellData] of Object.entries(this.#cells))
      Object.assign(sheets[sheetId] ?? {}, { cellData });
  }
}
