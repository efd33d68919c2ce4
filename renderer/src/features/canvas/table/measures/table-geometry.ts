import type { Editor } from '@tiptap/core';
import { getEditorView } from '../../model/editor-view.ts';
import type { TableContext } from '../commands/table-context.ts';

/** The position of a table in the window, with the edges of its columns and rows, including the last edge of each. */
export interface TableGeometry {
  element: HTMLTableElement;
  box: DOMRect;
  columnEdges: readonly number[];
  rowEdges: readonly number[];
}

export function measureTable(editor: Editor, { tablePos, map }: TableContext): TableGeometry | null {
  const element = getEditorView(editor)?.nodeDOM(tablePos);
  const geometry = element instanceof HTMLTableElement ? geometryOf(element) : null;
  const isShown =
    geometry?.columnEdges.length === map.width + 1 && geometry.rowEdges.length === map.height + 1;
  return isShown && geometry.box.width > 0 ? geometry : null;
}

export function geometryOf(element: HTMLTableElement): TableGeometry {
  const box = element.getBoundingClientRect();
  const columns = Array.from(
    element.querySelectorAll('col'),
    (column) => column.getBoundingClientRect().left,
  );
  const rows = Array.from(element.rows, (row) => row.getBoundingClientRect().top);
  return { element, box, columnEdges: [...columns, box.right], rowEdges: [...rows, box.bottom] };
}

/** The offset from coordinates of the window to those within the scrolling area. */
export function contentOffset(container: HTMLElement): { x: number; y: number } {
  const { left, top } = container.getBoundingClientRect();
  return {
    x: container.scrollLeft - left - container.clientLeft,
    y: container.scrollTop - top - container.clientTop,
  };
}

/** If the bounds contradict each other, the lower one applies. */
export function clamp(value: number, lowest: number, highest: number): number {
  return Math.max(lowest, Math.min(value, highest));
}
