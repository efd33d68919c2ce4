import type { TextTable } from '#shared/service-api/html-table.ts';
import { SheetBuilder } from './sheet-builder.ts';
import { type CellStyle, type CellValue, type WorkbookSnapshot, workbookOf } from './snapshot.ts';
import { textToPixels } from './units.ts';

const MEASURED_ROWS = 1000;
const WIDEST_COLUMN = 320;
const wrapped: CellStyle = { tb: 3 };

/** Shows a table that is saved as text, each field as it is written. */
export function showTextTable({ rows, merges }: TextTable): WorkbookSnapshot {
  const builder = new SheetBuilder();
  const widths: number[] = [];
  for (const [row, cells] of rows.entries()) {
    for (const [column, text] of cells.entries()) {
      if (!text) continue;
      const lines = text.split('\n');
      const value = readNumber(text);
      builder.addCell(row, column, value, lines.length > 1 ? wrapped : undefined);
      // Texts that don't fit are cut, but of numbers the grid then shows nothing.
      if (row < MEASURED_ROWS || typeof value === 'number')
        widths[column] = Math.max(widths[column] ?? 0, ...lines.map(textToPixels));
    }
  }
  // Such files have no widths of their own.
  widths.forEach((width, column) => {
    builder.setColumnWidth(column, Math.min(width, WIDEST_COLUMN));
  });
  return workbookOf([builder.build({ id: 'sheet-0', name: 'Sheet1', merges })]);
}

/** Only what stays as it is written is taken for a number. */
function readNumber(text: string): CellValue {
  return /^-?\d+(\.\d+)?$/.test(text) && String(Number(text)) === text ? Number(text) : text;
}
