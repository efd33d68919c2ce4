import { Extension } from '@tiptap/core';
import { Fragment, Slice } from '@tiptap/pm/model';
import { type EditorState, Plugin, type Transaction } from '@tiptap/pm/state';
import { migrateCellFontWeight, prepareTables } from './read-tables.ts';
import { unstyleTables } from './table-clipboard.ts';
import { readWordLists } from './word-lists.ts';

/** Prepares pasted content like a loaded canvas, so that it looks the same after the next save. */
export const pastedContent = Extension.create({
  name: 'pastedContent',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        transformPastedHTML(html) {
          // A template loads and runs nothing, and keeps table rows without a table.
          const template = document.createElement('template');
          template.innerHTML = html;
          unstyleTables(template.content);
          readWordLists(template.content);
          alignCells(template.content);
          prepareTables(template.content);
          return template.innerHTML;
        },
        transformPasted: ({ content, openStart, openEnd }) =>
          new Slice(Fragment.from(content.content.map(migrateCellFontWeight)), openStart, openEnd),
      },
      appendTransaction: (transactions, _, state) =>
        transactions.some((transaction) => transaction.getMeta('paste')) ? breakLines(state) : null,
    }),
  ],
});

/** Word processors align the paragraphs in a cell. Here only the cell itself can be aligned. */
function alignCells(container: ParentNode): void {
  for (const cell of container.querySelectorAll<HTMLTableCellElement>('td, th')) {
    const paragraphs = [...cell.querySelectorAll('p')];
    const [align, ...others] = new Set(paragraphs.map(({ align, style }) => style.textAlign || align));
    if (align && others.length === 0 && !cell.style.textAlign) cell.align = align;
  }
}

/** Code that was pasted into other text gets hard breaks, since its lines would run together there. */
function breakLines({ doc, schema, tr }: EditorState): Transaction | null {
  doc.descendants((node, position, parent) => {
    if (!node.isText || parent?.type.spec.code) return;
    for (const { index } of (node.text ?? '').matchAll(/\n/g)) {
      const lineBreak = schema.nodes.hardBreak?.create(null, null, node.marks);
      if (lineBreak) tr.replaceWith(position + index, position + index + 1, lineBreak);
    }
  });
  return tr.docChanged ? tr : null;
}
