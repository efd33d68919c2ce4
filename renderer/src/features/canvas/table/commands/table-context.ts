import type { Editor } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { CellSelection, cellAround, type Rect, TableMap } from '@tiptap/pm/tables';

/** The table that contains the selection. */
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

/** The cells that begin in the selection. Merged cells are listed once. */
export function selectedCells({ table, tablePos, map, selectionRect }: TableContext): SelectedCell[] {
  const cells: SelectedCell[] = [];
  for (let top = selectionRect.top; top < selectionRect.bottom; top += 1) {
    for (let left = selectionRect.left; left < selectionRect.right; left += 1) {
      const offset = cellBeginningAt(map, top, left);
      const node = offset === null ? null : table.nodeAt(offset);
      if (!node || offset === null) continue;
      const rect = { left, top, right: left + node.attrs.colspan, bottom: top + node.attrs.rowspan };
      cells.push({ node, position: tablePos + 1 + offset, rect });
    }
  }
  return cells;
}

/** The offset of the cell in the table, or null if a merged cell only continues here. */
export function cellBeginningAt({ map, width }: TableMap, row: number, column: number): number | null {
  const slot = row * width + column;
  const offset = map[slot] as number;
  const isContinued = (column > 0 && map[slot - 1] === offset) || (row > 0 && map[slot - width] === offset);
  return isContinued ? null : offset;
}

/** The value that all cells have in common, or null. */
export function commonValue<Value>(
  cells: readonly SelectedCell[],
  read: (cell: Node) => Value,
): Value | null {
  const values = new Set(cells.map(({ node }) => read(node)));
  return values.size === 1 ? ([...values][0] as Value) : null;
}
