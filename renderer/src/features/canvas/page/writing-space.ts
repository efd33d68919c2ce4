import { Extension } from '@tiptap/core';
import { Plugin, Selection } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';

/** Between the caret and the lower edge of what is seen: a panel may stand there. */
const ROOM_BELOW_CARET = { top: 0, right: 0, bottom: 160, left: 0 };

/** What people expect of the paper around a text. */
export const writingSpace = Extension.create({
  name: 'writingSpace',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        scrollThreshold: ROOM_BELOW_CARET,
        scrollMargin: ROOM_BELOW_CARET,
        handleClick(view, _position, { clientY, shiftKey }) {
          if (shiftKey || !isBelowText(view, clientY)) return false;
          view.dispatch(view.state.tr.setSelection(Selection.atEnd(view.state.doc)));
          return true;
        },
      },
    }),
  ],
  addKeyboardShortcuts: () => ({
    // The Tab key belongs to the text. From outside it leads to what stands around the text.
    Escape({ editor: { view } }) {
      view.dom.blur();
      // The key begins at what was pressed or focused last, which may have been a button.
      view.dom.focus({ preventScroll: true });
      view.dom.blur();
      return true;
    },
  }),
});

function isBelowText({ dom }: EditorView, y: number): boolean {
  const last = dom.lastElementChild;
  return last !== null && y > last.getBoundingClientRect().bottom;
}
