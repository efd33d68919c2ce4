import { Extension } from '@tiptap/core';
import { Fragment, Slice } from '@tiptap/pm/model';
import { type EditorState, Plugin, type Transaction } from '@tiptap/pm/state';
import { migrateCellFontWeight, prepareTables } from './read-tables.ts';
import { unstyleTables } from './table-clipboard.ts';
import { readWordLists } from './word-lists.ts';

/** What other programs have copied is read as a canvas is, so that it doesn't look different after the next save. */
export const pastedContent = Extension.create({
  name: 'pastedContent',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        transformPastedHTML(html) {
          // Nothing in it loads or runs, and rows without a table stay rows.
          const template = document.createElement('template');
          template.innerHTML = html;
          unstyleTables(template.content);
          readWordLists(template.content);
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

/** Lines of code that went into other text: there they would run together, as line ends count only in code. */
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
