import type { Editor } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { CellSelection, cellAround, type Rect, TableMap } from '@tiptap/pm/tables';

/** The table in which the selection stands. */
export interface TableContext {
  table: Node;
  tablePos: number;
  map: TableMap;
  /** The cell in which the selection began. */
  cellRect: Rect;
  selectionRect: Rect;
}

export interface SelectedCell {
  node: Node;
  position: number;
  rect: Rect;
}

export function getTableContext({ state: { selection } }: Editor): TableContext | null {
  const isOfCells = selection instanceof CellSelection;
  const $cell = isOfCells ? selection.$anchorCell : cellAround(selection.$from);
  if (!$cell) return null;
  const [table, start] = [$cell.node(-1), $cell.start(-1)];
  const map = TableMap.get(table);
  const cellRect = map.findCell($cell.pos - start);
  const selectionRect = isOfCells
    ? map.rectBetween($cell.pos - start, selection.$headCell.pos - start)
    : cellRect;
  return { table, tablePos: start - 1, map, cellRect, selectionRect };
}

/** Each once, however many places of the table it fills. */
export function selectedCells({ table, tablePos, map, selectionRect }: TableContext): SelectedCell[] {
  return map.cellsInRect(selectionRect).map((offset) => ({
    node: table.nodeAt(offset) as Node,
    position: tablePos + 1 + offset,
    rect: map.findCell(offset),
  }));
}

/** What all of them have in common, or null. */
export function commonValue<Value>(
  cells: readonly SelectedCell[],
  read: (cell: Node) => Value,
): Value | null {
  const values = new Set(cells.map(({ node }) => read(node)));
  return values.size === 1 ? ([...values][0] as Value) : null;
}
