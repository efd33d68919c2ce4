/*
 * Rebuilds a table with its columns or rows in another order and selects what was moved. Both
 * directions share one path: `orderAfter` turns `from` and `to` into a list of former indices,
 * `reordered` builds a new table node from that list, and the result replaces the old table in a
 * single transaction. Merged cells are kept whole by moving and targeting groups of indices
 * instead of single ones. The slots of the `TableMap` hold the offset of the cell that covers
 * them, so equal offsets in neighbouring slots mean a merged cell.
 */
import type { Editor } from '@tiptap/core';
import { Fragment, type Node } from '@tiptap/pm/model';
import { CellSelection, TableMap } from '@tiptap/pm/tables';
import { columnWidthsOf } from '../../model/column-widths.ts';
import { runAsStep } from './run-as-step.ts';
import { cellBeginningAt } from './table-context.ts';
import { tableLook } from './table-look.ts';

export type Axis = 'column' | 'row';

interface Move {
  from: number;
  to: number;
  /** The position of the table in the document. */
  tablePos: number;
}

export function moveColumn(editor: Editor, move: Move): boolean {
  return moveAlong('column', editor, move);
}

export function moveRow(editor: Editor, move: Move): boolean {
  return moveAlong('row', editor, move);
}

/**
 * Moves a column or row, together with those to which a merged cell joins it. The first row becomes the header,
 * whichever row that is.
 */
function moveAlong(axis: Axis, editor: Editor, { from, to, tablePos }: Move): boolean {
  return runAsStep(editor, ({ doc, tr }, dispatch) => {
    const table = doc.nodeAt(tablePos);
    if (table?.type.spec.tableRole !== 'table') return false;
    const order = orderAfter(axis, TableMap.get(table), from, to);
    // Returning before `dispatch` is called leaves the document and the undo history as they were.
    if (!order) return false;
    tr.replaceWith(tablePos, tablePos + table.nodeSize, reordered(axis, table, order));
    // The table still begins at `tablePos`, but its cells are new nodes, so the selection is made
    // from `tr.doc`. `order.indexOf(from)` is the index at which the moved column or row has
    // arrived.
    dispatch?.(tr.setSelection(selectionAlong(axis, tr.doc, tablePos, order.indexOf(from))));
    return true;
  });
}

/** The former indices in their new order, or null if nothing would move. */
function orderAfter(axis: Axis, map: TableMap, from: number, to: number): number[] | null {
  const count = axis === 'column' ? map.width : map.height;
  if (![from, to].every((index) => index >= 0 && index < count)) return null;
  const [start, end] = groupAround(axis, map, from);
  // The target lies within the group that moves, so the order would stay the same.
  if (to >= start && to < end) return null;
  const [targetStart, targetEnd] = groupAround(axis, map, to);
  const indices = Array.from({ length: count }, (_, index) => index);
  const others = indices.toSpliced(start, end - start);
  // The target's indices refer to the full list, but the group has already been taken out of
  // `others`. Moving forward, the end of the target therefore shifts back by the size of the
  // group. With four columns, `from` 0 and `to` 2, the group goes to 3 - 1 = 2 in [1, 2, 3], which
  // gives [1, 2, 0, 3]. Moving back from 2 to 0 gives [2, 0, 1, 3].
  return others.toSpliced(
    to > from ? targetEnd - (end - start) : targetStart,
    0,
    ...indices.slice(start, end),
  );
}

function groupAround(axis: Axis, map: TableMap, index: number): [start: number, end: number] {
  const count = axis === 'column' ? map.width : map.height;
  let [start, end] = [index, index + 1];
  // Grows one boundary at a time, so a chain of overlapping merged cells ends up in one group,
  // even if no single cell spans all of it.
  while (start > 0 && isJoined(axis, map, start)) start -= 1;
  while (end < count && isJoined(axis, map, end)) end += 1;
  return [start, end];
}

/** Whether a merged cell crosses the boundary before the index. */
function isJoined(axis: Axis, { map, width, height }: TableMap, index: number): boolean {
  // Compares the slots on both sides of the boundary: left and right for a column, above and below
  // for a row. In a table three columns wide, the boundary before row 2 compares slots 6, 7 and 8
  // with 3, 4 and 5.
  const [step, start, across, count] =
    axis === 'column' ? [1, index, width, height] : [width, index * width, 1, width];
  for (let other = 0; other < count; other += 1) {
    const slot = start + other * across;
    if (map[slot] === map[slot - step]) return true;
  }
  return false;
}

function reordered(axis: Axis, table: Node, order: readonly number[]): Node {
  const map = TableMap.get(table);
  const { tableHeader, tableCell } = table.type.schema.nodes;
  const look = tableLook(table);
  const inPlace = Array.from({ length: axis === 'column' ? map.height : map.width }, (_, index) => index);
  const [rows, columns] = axis === 'column' ? [inPlace, order] : [order, inPlace];
  const newRows = rows.map((row, newRow) => {
    const cells = columns.flatMap((column, newColumn) => {
      // `row` and `column` are former indices, as the map is that of the old table. A merged cell
      // is created once, where it begins, and its other slots add nothing.
      const offset = cellBeginningAt(map, row, column);
      const cell = offset === null ? null : table.nodeAt(offset);
      if (!cell) return [];
      // The type and the look follow the new place, so a cell that leaves the first row also loses
      // the header's flags.
      const type = newRow === 0 ? tableHeader : tableCell;
      const attrs = { ...cell.attrs, ...look(newRow, newColumn) };
      return type ? [type.create(attrs, cell.content, cell.marks)] : [];
    });
    return table.child(row).copy(Fragment.from(cells));
  });
  const widths = columnWidthsOf(table);
  // The widths travel with their columns. Moving a row leaves them as they are in `table.attrs`.
  const attrs = widths && axis === 'column' ? { canvasColWidths: order.map((index) => widths[index]) } : {};
  return table.type.create({ ...table.attrs, ...attrs }, newRows, table.marks);
}

/** Selects all cells of a column or row. */
export function selectionAlong(axis: Axis, doc: Node, tablePos: number, index: number): CellSelection {
  const { map, width, height } = TableMap.get(doc.nodeAt(tablePos) as Node);
  // The first and last slots of the line are opposite corners of the selection. In a table of
  // three columns and two rows, column 1 runs from slot 1 to 4, and row 1 from slot 3 to 5.
  const [first, last] =
    axis === 'column' ? [index, (height - 1) * width + index] : [index * width, index * width + width - 1];
  // The map's offsets count from the start of the table's content, which is one after `tablePos`.
  return CellSelection.create(doc, tablePos + 1 + (map[first] ?? 0), tablePos + 1 + (map[last] ?? 0));
}
