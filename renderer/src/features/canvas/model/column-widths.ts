import type { Node } from '@tiptap/pm/model';
import { TableMap } from '@tiptap/pm/tables';

/** Column widths are shares of the table's width, and add up to this. */
export const COLUMN_WIDTH_TOTAL = 10_000;

/** The table tools make no column narrower than this. */
export const MIN_COLUMN_WIDTH_PX = 24;

export type ColumnWidths = readonly number[];

export function columnCount(table: Node): number {
  try {
    return TableMap.get(table).width;
  } catch {
    return table.firstChild?.childCount ?? 0;
  }
}

/** The widths of a table's columns, or null if all are equal. */
export function columnWidthsOf(table: Node): number[] | null {
  return validateColumnWidths(table.attrs.canvasColWidths, columnCount(table));
}

/** The widths, scaled to the total, or null if they are invalid or not as many as the columns. */
export function validateColumnWidths(widths: ColumnWidths | null, count: number): number[] | null {
  if (!widths || count <= 0 || widths.length !== count) return null;
  return widths.every((width) => Number.isFinite(width) && width > 0) ? normalizeColumnWidths(widths) : null;
}

/** Scales the widths to the total. The last column makes up for rounding. */
export function normalizeColumnWidths(widths: ColumnWidths): number[] {
  const total = sum(widths);
  if (total <= 0) return evenColumnWidths(widths.length);
  const scaled = widths.map((width) => Math.max(1, Math.round((width / total) * COLUMN_WIDTH_TOTAL)));
  return withTotal(scaled);
}

export function evenColumnWidths(count: number): number[] {
  if (count <= 0) return [];
  return withTotal(Array.from({ length: count }, () => Math.floor(COLUMN_WIDTH_TOTAL / count)));
}

export function columnWidthPercent(width: number): string {
  return `${(width / COLUMN_WIDTH_TOTAL) * 100}%`;
}

/** Reads the widths from the canvas's own attribute, or else from the `colgroup`. */
export function readColumnWidths(table: HTMLElement): number[] | null {
  const count = countTableColumns(table);
  const own = table
    .getAttribute('data-canvas-col-widths')
    ?.split(',')
    .map((width) => Number.parseInt(width, 10));
  return validateColumnWidths(own ?? null, count) ?? validateColumnWidths(readColumnGroup(table), count);
}

function readColumnGroup(table: HTMLElement): number[] | null {
  const group = table.querySelector(':scope > colgroup');
  if (!group) return null;
  const widths = [...group.children].map((column) => {
    if (!(column instanceof HTMLElement) || column.tagName !== 'COL') return 0;
    return Number.parseFloat(column.style.width || column.getAttribute('width') || '');
  });
  return widths.every((width) => Number.isFinite(width) && width > 0) ? normalizeColumnWidths(widths) : null;
}

/** The number of columns in the widest row. */
function countTableColumns(table: HTMLElement): number {
  const { rows } = table as HTMLTableElement;
  return Math.max(0, ...Array.from(rows, (row) => sum(Array.from(row.cells, (cell) => cell.colSpan))));
}

function withTotal(widths: number[]): number[] {
  const last = widths.length - 1;
  return widths.map((width, index) => (index === last ? width + COLUMN_WIDTH_TOTAL - sum(widths) : width));
}

function sum(numbers: readonly number[]): number {
  return numbers.reduce((total, number) => total + number, 0);
}
