import { read } from '@e965/xlsx';
import { decodeText } from '#shared/service-api/decode-text.ts';
import { SheetBuilder } from './sheet-builder.ts';
import { type CellValue, type WorkbookSnapshot, workbookOf } from './snapshot.ts';
import { textToPixels } from './units.ts';

export type TextFormat = 'csv' | 'tsv';

const MEASURED_ROWS = 1000;
const WIDEST_COLUMN = 320;

/** Reads fields that are separated by commas or tabs, each as it is written. */
export function readText(bytes: Uint8Array, format: TextFormat): WorkbookSnapshot {
  const text = decodeText(bytes).replace(/^\ufeff/, '');
  // Raw: a telephone number keeps its first zero, and "=1+1" is no formula.
  const options = { type: 'string', raw: true, dense: true, ...(format === 'tsv' && { FS: '\t' }) } as const;
  const { SheetNames, Sheets } = read(text, options);
  const name = SheetNames[0] ?? '';
  const builder = new SheetBuilder();
  const widths: number[] = [];
  Sheets[name]?.['!data']?.forEach((cells, row) => {
    cells?.forEach((cell, column) => {
      if (typeof cell?.v !== 'string') return;
      builder.addCell(row, column, readNumber(cell.v), undefined);
      if (row < MEASURED_ROWS) widths[column] = Math.max(widths[column] ?? 0, textToPixels(cell.v));
    });
  });
  // Such files have no widths of their own.
  widths.forEach((width, column) => {
    builder.setColumnWidth(column, Math.min(width, WIDEST_COLUMN));
  });
  return workbookOf([builder.build({ id: 'sheet-0', name, merges: [] })]);
}

/** Only what stays as it is written is taken for a number. */
function readNumber(text: string): CellValue {
  return /^-?\d+(\.\d+)?$/.test(text) && String(Number(text)) === text ? Number(text) : text;
}
