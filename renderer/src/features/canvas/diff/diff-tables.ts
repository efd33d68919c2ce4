/*
 * Compares two tables cell by cell, in one of two ways. The comparison by position pairs cells
 * with the same row and index, and can mark changes within a text. The comparison by structure
 * places the cells of both tables on a grid and pairs those that overlap, which still works after
 * cells were merged or split. Both return the same kind of row, so rendering doesn't depend on the
 * way chosen.
 */
import type { DiffTable, DiffTableCell } from './diff-items.ts';
import { type DiffTextPart, diffText } from './diff-text.ts';

export type DiffKind = 'equal' | 'insert' | 'delete' | 'replace';

export interface CanvasDiffCell {
  id: string;
  kind: DiffKind;
  rowSpan: number;
  colSpan: number;
  beforeText: string | null;
  afterText: string | null;
  textParts: DiffTextPart[] | null;
}

export interface DiffTableRow {
  type: 'table';
  id: string;
  rows: CanvasDiffCell[][];
}

/**
 * Compares the cells at the same position. In a table that was added or deleted, all cells are `insert` or `delete`.
 */
export function diffTableByPosition(
  kind: 'insert' | 'delete' | 'replace',
  before: DiffTable,
  after: DiffTable,
): DiffTableRow {
  // Covers the longer table and the longer row, so a cell that exists on one side only is compared
  // with `undefined`.
  const rows = upTo(Math.max(before.rows.length, after.rows.length)).map((row) => {
    const [beforeRow = [], afterRow = []] = [before.rows[row], after.rows[row]];
    return upTo(Math.max(beforeRow.length, afterRow.length)).map((column) =>
      diffCell(`${row}:${column}`, kind, beforeRow[column], afterRow[column]),
    );
  });
  return { type: 'table', id: `${kind}:${before.id}:${after.id}`, rows };
}

function diffCell(
  id: string,
  tableKind: 'insert' | 'delete' | 'replace',
  before: DiffTableCell | undefined,
  after: DiffTableCell | undefined,
): CanvasDiffCell {
  // At least one of the two exists, because the indices end with the longer row.
  const { rowSpan, colSpan } = (after ?? before) as DiffTableCell;
  const [beforeText, afterText] = [before?.text ?? null, after?.text ?? null];
  // In `replace` mode, a cell without a counterpart is an insertion or a deletion, and the table's
  // other cells keep their own kinds.
  const kind = tableKind === 'replace' ? compare(beforeText, afterText) : tableKind;
  return {
    id,
    kind,
    rowSpan,
    colSpan,
    beforeText: kind === 'insert' ? null : beforeText,
    afterText: kind === 'delete' ? null : afterText,
    textParts: kind === 'replace' ? diffText(beforeText as string, afterText as string) : null,
  };
}

function compare(before: string | null, after: string | null): DiffKind {
  if (before === after) return 'equal';
  if (before === null) return 'insert';
  return after === null ? 'delete' : 'replace';
}

interface PlacedCell extends DiffTableCell {
  /** The row, and the index of the cell in it. */
  key: string;
  top: number;
  left: number;
}

/**
 * Compares a table whose cells were merged or split. Each cell is compared with those that were in its place before.
 */
export function diffTableByStructure(before: DiffTable, after: DiffTable): DiffTableRow {
  // The old cells that no new cell has claimed yet. What remains at the end was deleted.
  const left = new Set(layoutDiffTableGrid(before).flat());
  const rows = layoutDiffTableGrid(after).map((row) =>
    row.map((cell): CanvasDiffCell => {
      // If "A" and "B" were merged into one cell of two columns, both overlap it and its old text
      // is "A", a line break and "B". If a wide cell was split instead, the first new cell
      // replaces it and the second is an insertion.
      const overlapping = [...left].filter((other) => overlaps(other, cell));
      const [first] = overlapping;
      const isInPlace = overlapping.length === 1 && first !== undefined && covers(first, cell);
      const isSame = isInPlace && first.text === cell.text;
      // An old cell is claimed once, so its text doesn't appear again in another new cell that it
      // overlaps.
      for (const other of overlapping) left.delete(other);
      const texts = overlapping.map(({ text }) => text).filter(Boolean);
      return {
        id: cell.key,
        kind: isSame ? 'equal' : first ? 'replace' : 'insert',
        rowSpan: cell.rowSpan,
        colSpan: cell.colSpan,
        beforeText: isSame ? cell.text : texts.join('\n') || null,
        afterText: cell.text,
        textParts: null,
      };
    }),
  );
  // Deleted cells have no place in the new grid, so each is added below it as a row of its own.
  const deleted = [...left].map(({ key, rowSpan, colSpan, text }): CanvasDiffCell[] => [
    {
      id: `deleted:${key}`,
      kind: 'delete',
      rowSpan,
      colSpan,
      beforeText: text,
      afterText: null,
      textParts: null,
    },
  ]);
  return { type: 'table', id: `structure:${before.id}:${after.id}`, rows: [...rows, ...deleted] };
}

/** Computes the position of each cell. Cells that span several rows move those in the rows below to the right. */
function layoutDiffTableGrid({ rows }: DiffTable): PlacedCell[][] {
  /** For each column, the first free row. */
  const freeFrom: number[] = [];
  return rows.map((row, top) => {
    let left = 0;
    return row.map((cell, index) => {
      // Skips columns that a cell from a row above still occupies. A cell in row 0 and column 0
      // with a `rowSpan` of 2 sets `freeFrom[0]` to 2, so the first cell of row 1 starts in column
      // 1.
      while ((freeFrom[left] ?? 0) > top) left += 1;
      const placed = { ...cell, key: `${top}:${index}`, top, left };
      for (let column = left; column < left + cell.colSpan; column += 1) {
        freeFrom[column] = Math.max(freeFrom[column] ?? 0, top + cell.rowSpan);
      }
      left += cell.colSpan;
      return placed;
    });
  });
}

/**
 * The ends are exclusive, so cells that merely touch don't overlap: with one column each, columns
 * 0 and 1 fail the last test, as 1 is not less than 1.
 */
function overlaps(a: PlacedCell, b: PlacedCell): boolean {
  return (
    a.top < b.top + b.rowSpan &&
    b.top < a.top + a.rowSpan &&
    a.left < b.left + b.colSpan &&
    b.left < a.left + a.colSpan
  );
}

function covers(a: PlacedCell, b: PlacedCell): boolean {
  return a.top === b.top && a.left === b.left && a.rowSpan === b.rowSpan && a.colSpan === b.colSpan;
}

function upTo(count: number): number[] {
  return Array.from({ length: count }, (_, index) => index);
}
