import type { Node } from '@tiptap/pm/model';
import { TableMap } from '@tiptap/pm/tables';

/** What the shares of a table's columns add up to. */
export const COLUMN_WIDTH_TOTAL = 10_000;

/** The narrowest column that the table tools leave. */
export const MIN_COLUMN_WIDTH_PX = 24;

export type ColumnWidths = readonly number[];

export function columnCount(table: Node): number {
  try {
    return TableMap.get(table).width;
  } catch {
    return table.firstChild?.childCount ?? 0;
  }
}

/** The shares of a table's columns, or null where they are even. */
export function columnWidthsOf(table: Node): number[] | null {
  return validateColumnWidths(table.attrs.canvasColWidths, columnCount(table));
}

/** The shares of `count` columns, or null when the list does not fit them. */
export function validateColumnWidths(widths: ColumnWidths | null, count: number): number[] | null {
  if (!widths || count <= 0 || widths.length !== count) return null;
  return widths.every((width) => Number.isFinite(width) && width > 0) ? normalizeColumnWidths(widths) : null;
}

/** Scales the list to the total; the last column takes up what rounding leaves. */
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

/** The widths that a table element brings: the canvas's own list first, else those of its `colgroup`. */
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

/** The most columns that any row spans. */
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
