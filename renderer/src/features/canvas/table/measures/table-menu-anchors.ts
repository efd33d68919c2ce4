/*
 * Works out where the bars for the column, row and selected cells belong, and what state their
 * buttons show. The table context supplies indices, the measured geometry turns them into edges in
 * the window, and `contentOffset` converts those to coordinates that scroll with the content. The
 * result is a snapshot, to be computed again after a change of selection, layout or scrolling.
 */
import type { Editor } from '@tiptap/core';
import {
  activeBorderKinds,
  type BorderKind,
  type CellAlign,
  commonAlign,
  commonBackground,
} from '../commands/format-cells.ts';
import { getTableContext, selectedCells } from '../commands/table-context.ts';
import { hasRoomForColumn } from '../commands/width-changes.ts';
import { contentOffset, measureTable } from './table-geometry.ts';

interface Anchor {
  anchorX: number;
  anchorY: number;
}

/** The positions of the bars around a table, within the scrolling area, and what the bars show. */
export interface TableMenuAnchors {
  column: Anchor & { index: number; canAddColumn: boolean };
  row: Anchor & { index: number };
  cell: Anchor & {
    /** Identifies the selected cells. */
    selection: string;
    align: CellAlign | null;
    backgroundColor: string | null;
    /**
     * True if at least two cells begin in the selection. A single merged cell counts once.
     */
    canMerge: boolean;
    /**
     * Depends on the cell in which the selection began, not on the others.
     */
    canSplit: boolean;
    activeBorders: BorderKind[];
  };
  /** The visible part of the scrolling area. */
  viewport: { left: number; top: number; right: number; bottom: number };
}

export function computeTableMenuAnchors(editor: Editor, container: HTMLElement): TableMenuAnchors | null {
  const context = getTableContext(editor);
  const geometry = context && measureTable(editor, context);
  // There are no anchors if the selection is outside a table, or if the rendered columns and rows
  // don't match the document.
  if (!geometry) return null;
  const { tablePos, map, cellRect, selectionRect } = context;
  const { box, columnEdges, rowEdges } = geometry;
  const { x, y } = contentOffset(container);
  // With the container 100 pixels from the window's left, scrolled by 50 and without a border, `x`
  // is -50, so an edge at 300 becomes 250.
  const edge = (edges: readonly number[], index: number, offset: number) => (edges[index] as number) + offset;
  const cells = selectedCells(context);
  const { scrollLeft, scrollTop, clientWidth, clientHeight } = container;
  return {
    column: {
      index: cellRect.left,
      anchorX: edge(columnEdges, cellRect.left, x),
      anchorY: box.top + y,
      canAddColumn: hasRoomForColumn(box.width, map.width),
    },
    row: { index: cellRect.top, anchorX: box.left + x, anchorY: edge(rowEdges, cellRect.top, y) },
    cell: {
      anchorX: edge(columnEdges, selectionRect.right, x),
      anchorY: edge(rowEdges, selectionRect.top, y),
      selection: JSON.stringify([tablePos, selectionRect]),
      align: commonAlign(cells),
      backgroundColor: commonBackground(cells),
      canMerge: cells.length > 1,
      canSplit: cellRect.right - cellRect.left > 1 || cellRect.bottom - cellRect.top > 1,
      activeBorders: activeBorderKinds(context),
    },
    viewport: {
      left: scrollLeft,
      top: scrollTop,
      right: scrollLeft + clientWidth,
      bottom: scrollTop + clientHeight,
    },
  };
}
