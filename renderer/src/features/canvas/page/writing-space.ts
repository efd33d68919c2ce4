import { Extension } from '@tiptap/core';
import { Plugin, Selection } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';

/** The distance between the caret and the lower edge of the view, where a panel may cover the text. */
const ROOM_BELOW_CARET = { top: 0, right: 0, bottom: 160, left: 0 };

/** Keeps room below the caret, moves it to the end of the text on a click below that, and leaves the text on Escape. */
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
    // Tab indents text, so Escape leaves the text first. After that, Tab moves to the controls around it.
    Escape({ editor: { view } }) {
      view.dom.blur();
      // Tab starts from the element that was clicked or focused last. Focusing the text again makes it that element.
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
