import type { Editor } from '@tiptap/core';
import type { Command } from '@tiptap/pm/state';
import { getEditorView } from '../../model/editor-view.ts';
import { beginUndoStep } from '../../sync/undo.ts';

/** Several changes that are undone together, such as those while the user is choosing a colour. */
export interface Gesture {
  isBegun: boolean;
}

/**
 * Makes each change of a table an undo step of its own, however quickly they follow each other. All changes of a
 * gesture are one step.
 */
export function runAsStep(editor: Editor, command: Command, gesture: Gesture = { isBegun: false }): boolean {
  const view = getEditorView(editor);
  if (!view) return false;
  return command(view.state, (transaction) => {
    if (!gesture.isBegun) beginUndoStep(transaction);
    gesture.isBegun = true;
    view.focus();
    // The undo history joins changes with the same `composition`, as it does for the letters of a syllable.
    view.dispatch(transaction.setMeta('composition', gesture).scrollIntoView());
  });
}
