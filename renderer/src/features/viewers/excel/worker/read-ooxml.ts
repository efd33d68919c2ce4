import ExcelJS, { type CellValue as OoxmlValue, type Style, type Worksheet } from 'exceljs';
import { strFromU8 } from 'fflate';
import { dateText } from './date-text.ts';
import { StyleTranslator } from './ooxml-style.ts';
import { SheetBuilder } from './sheet-builder.ts';
import {
  type CellArea,
  type CellValue,
  type SheetSnapshot,
  type WorkbookSnapshot,
  workbookOf,
} from './snapshot.ts';
import { themeColoursIn } from './theme-colours.ts';
import { charactersToPixels, pointsToPixels } from './units.ts';
import { repackPlainly, unpackWorkbook } from './workbook-parts.ts';

/** What the grid does not show; some of it refers to parts that are left out. */
const ignoreNodes = [
  'conditionalFormatting',
  'dataValidations',
  'drawing',
  'extLst',
  'hyperlinks',
  'legacyDrawing',
  'picture',
  'tableParts',
];

/** What the package's own types leave out or have wrong. */
interface OoxmlSheet {
  merges: string[];
  rows: { number: number; height?: number; cells: OoxmlCell[] }[];
}

interface OoxmlCell {
  address: string;
  type: number;
  style: Partial<Style>;
  value?: OoxmlValue;
  result?: OoxmlValue;
}

/** Reads an Office Open XML workbook with its fonts, fills and borders. */
export async function readOoxml(bytes: Uint8Array): Promise<WorkbookSnapshot> {
  const parts = unpackWorkbook(bytes);
  const workbook = new ExcelJS.Workbook();
  await workbook.xlsx.load(repackPlainly(parts).buffer, { ignoreNodes });
  // Binary workbooks look alike from outside, and seem empty.
  if (workbook.worksheets.length === 0) throw new Error('The workbook has no sheets');
  const theme = parts['xl/theme/theme1.xml'];
  const styles = new StyleTranslator(theme ? themeColoursIn(strFromU8(theme)) : []);
  return workbookOf(workbook.worksheets.map((sheet) => readSheet(sheet, styles)));
}

function readSheet(sheet: Worksheet, styles: StyleTranslator): SheetSnapshot {
  const builder = new SheetBuilder();
  const { merges, rows } = sheet.model as unknown as OoxmlSheet;
  sheet.columns?.forEach(({ width }, column) => {
    if (width) builder.setColumnWidth(column, charactersToPixels(width));
  });
  for (const { number, height, cells } of rows) {
    if (cells.length > 0) builder.setRowHeight(number - 1, pointsToPixels(height));
    // With those that have only a style: borders and fills go through them.
    for (const cell of cells) {
      const { row, column } = positionOf(cell.address) as Position;
      const value = valueIn(cell);
      builder.addCell(row, column, value, styles.translate(cell.style, typeof value === 'number'));
    }
  }
  return builder.build({
    id: `sheet-${sheet.id - 1}`,
    name: sheet.name,
    merges: merges.flatMap((range) => areaOf(range) ?? []),
    defaultRowPoints: sheet.properties.defaultRowHeight,
  });
}

function valueIn({ type, value, result }: OoxmlCell): CellValue | undefined {
  // Merged cells repeat the value of their first one.
  if (type === ExcelJS.ValueType.Merge) return undefined;
  return plainValue(type === ExcelJS.ValueType.Formula ? result : value);
}

function plainValue(value: OoxmlValue | undefined): CellValue | undefined {
  if (value === null || value === undefined) return undefined;
  if (typeof value !== 'object') return value;
  if (value instanceof Date) return dateText(value);
  if ('richText' in value) return value.richText.map(({ text }) => text).join('');
  if ('error' in value) return value.error;
  return undefined;
}

/** "B2:C4", or nothing when that cannot be read. */
function areaOf(range: string): CellArea | undefined {
  const [start, end] = range.split(':').map(positionOf);
  if (!start || !end) return undefined;
  return { startRow: start.row, startColumn: start.column, endRow: end.row, endColumn: end.column };
}

interface Position {
  row: number;
  column: number;
}

function positionOf(address: string): Position | undefined {
  const [, letters, digits] = /^([A-Z]+)(\d+)$/.exec(address) ?? [];
  if (!letters) return undefined;
  const column = [...letters].reduce((number, letter) => number * 26 + letter.charCodeAt(0) - 64, 0);
  return { row: Number(digits) - 1, column: column - 1 };
}
