import { Extension } from '@tiptap/core';
import { Plugin, Selection } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';

/** The distance between the caret and the lower edge of the view, where a panel may cover the text. */
const ROOM_BELOW_CARET = { top: 0, right: 0, bottom: 160, left: 0 };

/** Keeps room below the caret, and moves it to the end of the text on a click below that. */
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
});

function isBelowText({ dom }: EditorView, y: number): boolean {
  const last = dom.lastElementChild;
  return last !== null && y > last.getBoundingClientRect().bottom;
}
