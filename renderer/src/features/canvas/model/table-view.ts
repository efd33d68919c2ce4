import type { NodeViewRenderer } from '@tiptap/core';
import { type ColumnWidths, columnCount, columnWidthPercent, columnWidthsOf } from './column-widths.ts';

/** Tables with more columns extend beyond the page. */
const MOST_ON_PAPER = 26;
/** The width of their columns, so that each can be read. */
const OFF_PAPER_COLUMN_PX = 80;

/**
 * Shows a table. When its column widths change, the elements of its cells are kept, so that typing isn't interrupted.
 */
export const tableView: NodeViewRenderer = ({ node }) => {
  const dom = document.createElement('table');
  const columns = document.createElement('colgroup');
  const contentDOM = document.createElement('tbody');
  dom.append(columns, contentDOM);
  let shown = node;
  const showColumns = () => {
    const count = columnCount(shown);
    columns.replaceChildren(...Array.from({ length: count }, () => document.createElement('col')));
    dom.style.minWidth = count > MOST_ON_PAPER ? `${count * OFF_PAPER_COLUMN_PX}px` : '';
    showColumnWidths(dom, columnWidthsOf(shown));
  };
  showColumns();
  return {
    dom,
    contentDOM,
    update(next) {
      if (next.type !== shown.type) return false;
      const isSame =
        next.attrs.canvasColWidths === shown.attrs.canvasColWidths &&
        columnCount(next) === columnCount(shown);
      shown = next;
      if (!isSame) showColumns();
      return true;
    },
    // Changes outside the cells, such as column widths, are not typed text.
    ignoreMutation: ({ type, target }) => type !== 'selection' && !contentDOM.contains(target),
  };
};

/** Shows widths that may not be in the document yet, such as those while a column is resized. */
export function showColumnWidths(table: HTMLTableElement, widths: ColumnWidths | null): void {
  for (const [index, column] of table.querySelectorAll('col').entries()) {
    const width = widths?.[index];
    column.style.width = width ? columnWidthPercent(width) : '';
  }
}
