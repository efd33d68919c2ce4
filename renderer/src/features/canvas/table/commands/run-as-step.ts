import type { Editor } from '@tiptap/core';
import type { Command } from '@tiptap/pm/state';
import { getEditorView } from '../../model/editor-view.ts';
import { beginUndoStep } from '../../sync/undo.ts';

/** What changes again and again before its user is done with it, such as a colour that is being chosen. */
export interface Gesture {
  isBegun: boolean;
}

/** One undo takes back one change of a table, however fast they follow each other, or all of one gesture. */
export function runAsStep(editor: Editor, command: Command, gesture: Gesture = { isBegun: false }): boolean {
  const view = getEditorView(editor);
  if (!view) return false;
  return command(view.state, (transaction) => {
    if (!gesture.isBegun) beginUndoStep(transaction);
    gesture.isBegun = true;
    view.focus();
    // The history keeps together what carries the same mark, as it does for the letters of a syllable.
    view.dispatch(transaction.setMeta('composition', gesture).scrollIntoView());
  });
}
