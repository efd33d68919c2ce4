import { type CellObject, type Range, read, utils, type WorkSheet } from '@e965/xlsx';
import { dateText } from './date-text.ts';
import { SheetBuilder } from './sheet-builder.ts';
import {
  type CellArea,
  type CellStyle,
  type CellValue,
  type SheetSnapshot,
  type WorkbookSnapshot,
  workbookOf,
} from './snapshot.ts';
import { charactersToPixels, pointsToPixels } from './units.ts';

/** Reads older and binary workbooks: their values, fills and number formats. */
export function readBinary(bytes: Uint8Array): WorkbookSnapshot {
  const { SheetNames, Sheets, Workbook } = read(bytes, {
    type: 'array',
    cellDates: true,
    cellNF: true,
    cellStyles: true,
    dateNF: 'yyyy-mm-dd',
    nodim: true,
  });
  return workbookOf(
    SheetNames.flatMap((name, position) => {
      const sheet = Sheets[name];
      const isHidden = Boolean(Workbook?.Sheets?.[position]?.Hidden);
      return sheet ? [readSheet(sheet, { id: `sheet-${position}`, name, isHidden })] : [];
    }),
  );
}

function readSheet(sheet: WorkSheet, frame: { id: string; name: string; isHidden: boolean }): SheetSnapshot {
  const builder = new SheetBuilder();
  for (const address of Object.keys(sheet)) {
    if (address.startsWith('!')) continue;
    const cell: CellObject = sheet[address];
    const { r, c } = utils.decode_cell(address);
    builder.addCell(r, c, valueIn(cell), styleOf(cell));
  }
  sheet['!cols']?.forEach((column, i) => {
    if (!column) return;
    const characters = column.wch ?? column.width ?? 0;
    builder.setColumnWidth(i, Math.round(column.wpx ?? charactersToPixels(characters)));
    if (column.hidden) builder.hideColumn(i);
  });
  sheet['!rows']?.forEach((row, i) => {
    if (!row) return;
    builder.setRowHeight(i, row.hpx ? Math.round(row.hpx) : pointsToPixels(row.hpt));
    if (row.hidden) builder.hideRow(i);
  });
  return builder.build({ ...frame, merges: (sheet['!merges'] ?? []).map(areaOf) });
}

function valueIn({ t, v, w }: CellObject): CellValue | undefined {
  if (t === 'z' || v === undefined) return undefined;
  if (t === 'e') return w ?? String(v);
  if (t === 'd') return w || dateText(new Date(v as Date));
  return v as CellValue;
}

function styleOf({ t, s, z }: CellObject): CellStyle | undefined {
  const fill = s?.patternType !== 'none' && sixDigits(s?.fgColor?.rgb);
  const format = t === 'n' && z !== 'General' && z;
  if (!fill && !format) return undefined;
  return {
    ...(fill && { bg: { rgb: `#${fill}` } }),
    ...(format && { n: { pattern: String(format) } }),
  };
}

function sixDigits(rgb: string | undefined): string | undefined {
  return /^#?(?:[\da-f]{2})?([\da-f]{6})$/i.exec(rgb?.trim() ?? '')?.[1];
}

function areaOf({ s, e }: Range): CellArea {
  return { startRow: s.r, startColumn: s.c, endRow: e.r, endColumn: e.c };
}
