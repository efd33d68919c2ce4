import type { Editor } from '@tiptap/core';
import { columnWidthsOf, evenColumnWidths } from '../../model/column-widths.ts';
import { getTableContext, type TableContext } from '../commands/table-context.ts';
import { minColumnShare } from '../commands/width-changes.ts';
import { contentOffset, measureTable } from './table-geometry.ts';

const HANDLE_WIDTH = 8;

/** A section of the boundary to the right of a column, placed within the scrolling area. */
export interface ResizeHandle {
  index: number;
  left: number;
  top: number;
  height: number;
}

export function computeResizeHandles(editor: Editor, container: HTMLElement): ResizeHandle[] | null {
  const context = getTableContext(editor);
  const geometry = context && measureTable(editor, context);
  if (!geometry) return null;
  const { map, table } = context;
  const { box, columnEdges, rowEdges } = geometry;
  const { x, y } = contentOffset(container);
  const widths = columnWidthsOf(table) ?? evenColumnWidths(map.width);
  const min = minColumnShare(box.width, map.width);

  return widths.slice(1).flatMap((width, index) => {
    // Two columns of the smallest width can't be resized, and the handle would cover their text.
    if ((widths[index] as number) + width <= 2 * min) return [];
    const left = (columnEdges[index + 1] as number) + x - HANDLE_WIDTH / 2;
    return piecesOfBoundary(map, index + 1).map(([from, to]) => {
      const [top, bottom] = [rowEdges[from] as number, rowEdges[to] as number];
      return { index, left, top: top + y, height: bottom - top };
    });
  });
}

/** The ranges of rows in which no merged cell covers the boundary. */
export function piecesOfBoundary(
  { map, width, height }: TableContext['map'],
  column: number,
): [from: number, to: number][] {
  const pieces: [from: number, to: number][] = [];
  for (let row = 0; row < height; row += 1) {
    const slot = row * width + column;
    if (map[slot] === map[slot - 1]) continue;
    const last = pieces.at(-1);
    if (last?.[1] === row) last[1] = row + 1;
    else pieces.push([row, row + 1]);
  }
  return pieces;
}
