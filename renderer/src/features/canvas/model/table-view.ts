import type { NodeViewRenderer } from '@tiptap/core';
import { type ColumnWidths, columnCount, columnWidthPercent, columnWidthsOf } from './column-widths.ts';

/** As many columns as find room on the paper at their narrowest. */
const MOST_ON_PAPER = 26;
/** Wider tables run off the paper, and then each of their columns can be read. */
const OFF_PAPER_COLUMN_PX = 80;

/** Shows a table. When its columns change their widths, its cells stay as they are, also the one being typed in. */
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
    // The columns are no text that somebody could have typed.
    ignoreMutation: ({ type, target }) => type !== 'selection' && !contentDOM.contains(target),
  };
};

/** Also widths that the document doesn't have yet. */
export function showColumnWidths(table: HTMLTableElement, widths: ColumnWidths | null): void {
  for (const [index, column] of table.querySelectorAll('col').entries()) {
    const width = widths?.[index];
    column.style.width = width ? columnWidthPercent(width) : '';
  }
}
