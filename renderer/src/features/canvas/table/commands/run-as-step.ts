import type { Editor } from '@tiptap/core';
import { closeHistory } from '@tiptap/pm/history';
import type { Command } from '@tiptap/pm/state';
import { getEditorView } from '../../model/documents.ts';

/** One undo takes back one change of a table, however fast they follow each other. */
export function runAsStep(editor: Editor, command: Command): boolean {
  const view = getEditorView(editor);
  if (!view) return false;
  return command(view.state, (transaction) => {
    view.focus();
    view.dispatch(closeHistory(transaction).scrollIntoView());
  });
}
