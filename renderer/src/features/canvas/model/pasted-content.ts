import { Extension } from '@tiptap/core';
import { Fragment, Slice } from '@tiptap/pm/model';
import { Plugin } from '@tiptap/pm/state';
import { migrateCellFontWeight, prepareTables } from './read-tables.ts';
import { unstyleTables } from './table-clipboard.ts';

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
          prepareTables(template.content);
          return template.innerHTML;
        },
        transformPasted: ({ content, openStart, openEnd }) =>
          new Slice(Fragment.from(content.content.map(migrateCellFontWeight)), openStart, openEnd),
      },
    }),
  ],
});
