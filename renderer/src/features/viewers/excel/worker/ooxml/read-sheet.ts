/*
 * Reads one worksheet as a stream of XML events and feeds a builder with its cells, row heights
 * and column widths. The handlers share the current position, the attributes of the open cell and
 * its text so far; a cell is only evaluated when it closes, once all its text has arrived. Merged
 * areas, the default height and the rows to show are gathered on the way and passed on at the end.
 */
import { dateText } from '../date-text.ts';
import { SheetBuilder } from '../sheet-builder.ts';
import type { CellArea, CellValue, SheetSnapshot } from '../snapshot.ts';
import { charactersToPixels, pointsToPixels } from '../units.ts';
import type { CellFormat } from './cell-formats.ts';
import { unescapeControls } from './read-strings.ts';
import { isTrue, readXml, type XmlAttributes } from './read-xml.ts';

const DAY_MS = 86_400_000;
/** Between the first days of the two calendars that workbooks count in. */
const DAYS_TO_1904 = 1462;
/**
 * Counted from 0, so a sheet has 16,384 columns.
 */
const LAST_COLUMN = 16_383;

/** What the sheets of a workbook share. */
export interface SharedParts {
  strings: readonly string[];
  formats: readonly CellFormat[];
  /** Whether days count from 1904, as old Macs did. */
  is1904: boolean;
}

interface Position {
  row: number;
  column: number;
}

export function readSheet(
  sheetXml: Uint8Array,
  sheet: { id: string; name: string; isHidden: boolean },
  { strings, formats, is1904 }: SharedParts,
): SheetSnapshot {
  const builder = new SheetBuilder();
  const merges: CellArea[] = [];
  let defaultRowPoints: number | undefined;
  /** Set if the sheet hides all rows that it doesn't list. */
  let shownRows: Set<number> | undefined;
  // Rows and cells without a reference follow the previous one.
  let at: Position = { row: -1, column: -1 };
  // These three describe the cell being read. They are reset as a cell or element opens, so cells
  // must not be nested.
  let cell: XmlAttributes = {};
  let text = '';
  let isValue = false;

  readXml(sheetXml, {
    open(element, attributes) {
      // The value, or a text that stands in the cell itself; not the formula.
      isValue = element === 'v' || element === 't';
      if (element === 'c') openCell(attributes);
      else if (element === 'row') {
        // The column goes back to -1 so that a first cell without a reference lands in column 0.
        at = { row: attributes.r ? Number(attributes.r) - 1 : at.row + 1, column: -1 };
        builder.setRowHeight(at.row, pointsToPixels(Number(attributes.ht)));
        if (isTrue(attributes.hidden) || Number(attributes.ht) === 0) builder.hideRow(at.row);
        else shownRows?.add(at.row);
      } else if (element === 'col') setColumns(attributes);
      else if (element === 'mergeCell') merges.push(...areasOf(attributes.ref));
      else if (element === 'sheetFormatPr') {
        defaultRowPoints = Number(attributes.defaultRowHeight);
        // Works only because this element precedes the rows in a sheet: rows add themselves to the
        // set as they open.
        if (isTrue(attributes.zeroHeight)) shownRows = new Set();
      }
    },
    text(more) {
      // Adds up, since a rich text has several "t" elements and one text can arrive in several
      // pieces.
      if (isValue) text += more;
    },
    close(element) {
      isValue = false;
      // Also called for an element that closes itself, such as <c r="A1" s="3"/>, which then has
      // an empty text.
      if (element === 'c') closeCell();
    },
  });
  return builder.build({ ...sheet, shownRows, merges, defaultRowPoints });

  function openCell(attributes: XmlAttributes): void {
    cell = attributes;
    text = '';
    at = positionOf(attributes.r) ?? { row: at.row, column: at.column + 1 };
  }

  function closeCell(): void {
    // A cell that names no style has the first format.
    const format = formats[Number(cell.s ?? 0)];
    const value = text === '' ? undefined : valueIn(cell.t, text, format?.isDate);
    // Decided by the value and not by the type of the cell: a date has become a text by now, so it
    // gets no number pattern.
    const style = typeof value === 'number' ? format?.ofNumbers : format?.ofTexts;
    // An empty cell only shows its fill and borders.
    if (value !== undefined || style?.bg || style?.bd) builder.addCell(at.row, at.column, value, style, text);
  }

  function valueIn(type: string | undefined, written: string, isDate = false): CellValue | undefined {
    // An index beyond the list gives undefined, and the cell then counts as empty.
    if (type === 's') return strings[Number(written)];
    if (type === 'str' || type === 'inlineStr') return unescapeControls(written);
    if (type === 'b') return written === '1' || written === 'true';
    if (type === 'd') return dateText(new Date(written));
    const number = Number(written);
    if (type === 'e' || Number.isNaN(number)) return written;
    return isDate ? dateText(dateOf(number)) : number;
  }

  function dateOf(days: number): Date {
    // Day 45721 is 5 March 2025; in a workbook that counts from 1904 the same day is 44259, to
    // which 1462 is added. Rounding removes the error of fractions that stand for times.
    return new Date(Date.UTC(1899, 11, 30) + Math.round((days + (is1904 ? DAYS_TO_1904 : 0)) * DAY_MS));
  }

  function setColumns({ min, max, width, hidden }: XmlAttributes): void {
    // Both ends count from 1 and are included: 1 to 3 sets columns 0, 1 and 2. The cap keeps an
    // excessive end from prolonging the loop.
    const last = Math.min(Number(max), LAST_COLUMN + 1);
    const isHidden = isTrue(hidden) || Number(width) === 0;
    for (let column = Number(min) - 1; column < last; column++) {
      builder.setColumnWidth(column, charactersToPixels(Number(width)));
      if (isHidden) builder.hideColumn(column);
    }
  }
}

/** "B2:C4", or nothing when that cannot be read. */
function areasOf(range = ''): CellArea[] {
  const [start, end] = range.split(':').map(positionOf);
  if (!start || !end) return [];
  return [{ startRow: start.row, startColumn: start.column, endRow: end.row, endColumn: end.column }];
}

/**
 * The letters are digits to the base of 26 that start at 1: "AB12" gives 1 * 26 + 2 = 28, thus
 * column 27 and row 11. Addresses with "$" or small letters give nothing.
 */
function positionOf(address = ''): Position | undefined {
  let column = 0;
  let i = 0;
  for (let code = address.charCodeAt(0); code >= 65 && code <= 90; code = address.charCodeAt(++i))
    column = column * 26 + code - 64;
  const row = Number(address.slice(i));
  return column > 0 && row > 0 ? { row: row - 1, column: column - 1 } : undefined;
}
