import { Extension } from '@tiptap/core';
import { Plugin, PluginKey } from '@tiptap/pm/state';
import { cellAround } from '@tiptap/pm/tables';
import { Decoration, DecorationSet } from '@tiptap/pm/view';

const roomKey = new PluginKey<number | null>('tableRoom');

/**
 * Marks the table that was edited last. The page makes room above it for the bar of its column, which would cover text
 * otherwise. The room stays when the caret leaves the table, so that no line moves while the user is about to click on
 * it.
 */
export const tableRoom = Extension.create({
  name: 'tableRoom',
  addProseMirrorPlugins: () => [
    new Plugin<number | null>({
      key: roomKey,
      state: {
        init: () => null,
        apply(transaction, before) {
          const cell = cellAround(transaction.selection.$from);
          if (cell) return cell.before(-1);
          return before === null ? null : transaction.mapping.map(before);
        },
      },
      props: {
        decorations(state) {
          const position = roomKey.getState(state);
          if (typeof position !== 'number') return null;
          const table = state.doc.nodeAt(position);
          if (table?.type.spec.tableRole !== 'table') return null;
          const mark = Decoration.node(position, position + table.nodeSize, { class: 'worked-on' });
          return DecorationSet.create(state.doc, [mark]);
        },
      },
    }),
  ],
});
