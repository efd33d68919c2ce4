/*
 * Gives tables inline styles on their way to the clipboard and takes those of the cells off again
 * when they are pasted. The plugin replaces the clipboard serializer, so the document itself never
 * contains these styles. Both directions depend on the same constant, which must stand at the very
 * start of a cell's style to be recognized.
 */
import { Extension } from '@tiptap/core';
import { DOMSerializer } from '@tiptap/pm/model';
import { Plugin } from '@tiptap/pm/state';

/**
 * Also the mark by which pasted cells are recognized. After a change, cells copied before it would
 * keep these styles.
 */
const CELL_STYLE = 'border: 1px solid #d1d5db; padding: 7px 9px; vertical-align: top;';

/** Adds inline styles to copied tables, since other programs don't have the canvas's style sheet. */
export const tableClipboardStyle = Extension.create({
  name: 'tableClipboardStyle',
  addProseMirrorPlugins() {
    const serializer = DOMSerializer.fromSchema(this.editor.schema);
    // A second serializer is needed, since the one from the schema is cached and shared, and the
    // replaced method still calls it.
    const styling = new DOMSerializer(serializer.nodes, serializer.marks);
    styling.serializeFragment = (...args) => {
      const copy = serializer.serializeFragment(...args);
      styleTables(copy as HTMLElement);
      return copy;
    };
    return [new Plugin({ props: { clipboardSerializer: styling } })];
  },
});

export function styleTables(copy: ParentNode): void {
  for (const table of copy.querySelectorAll('table')) {
    // The last declaration wins: for a table that is the added style, but for a cell its own, so
    // its borders and colours are kept.
    const own = table.getAttribute('style');
    const style = 'border-collapse: collapse; width: 100%; table-layout: fixed;';
    table.setAttribute('style', own ? `${own}; ${style}` : style);
  }
  for (const cell of copy.querySelectorAll('td, th')) {
    const own = cell.getAttribute('style');
    cell.setAttribute('style', own ? `${CELL_STYLE}; ${own}` : CELL_STYLE);
    for (const paragraph of cell.querySelectorAll('p')) {
      // Two paragraphs "a" and "b" become "a", a line break and "b". The last one gets no break,
      // which would add an empty line.
      if (isFollowedByParagraph(paragraph)) paragraph.after(document.createElement('br'));
      paragraph.replaceWith(...paragraph.childNodes);
    }
  }
}

/** Removes the styles that were added for other programs when a table is pasted into a canvas. */
export function unstyleTables(copy: ParentNode): void {
  for (const cell of copy.querySelectorAll(`[style^="${CELL_STYLE}"]`)) {
    cell.setAttribute('style', (cell.getAttribute('style') ?? '').slice(CELL_STYLE.length));
  }
}

/**
 * Skips whitespace between the paragraphs, but stops at other text.
 */
function isFollowedByParagraph(paragraph: Element): boolean {
  for (let next = paragraph.nextSibling; next; next = next.nextSibling) {
    if (next.nodeName === 'P') return true;
    if (next.textContent?.trim()) return false;
  }
  return false;
}
