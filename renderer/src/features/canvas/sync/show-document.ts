import type { Editor } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { Selection } from '@tiptap/pm/state';
import { getEditorView } from '../model/editor-view.ts';
import { changeDocument } from './change-document.ts';
import { beginUndoStep } from './undo.ts';

/** Changes the editor's document, either as one undo step or without a trace in the undo history. */
export function showDocument(editor: Editor, document: Node, { isUndoStep = false } = {}): void {
  const isComposing = getEditorView(editor)?.composing ?? false;
  const transaction = changeDocument(editor.state, document, isComposing).setMeta('preventUpdate', true);
  // Where nobody has put the caret yet, a text that grows must not push it along, such as into a table.
  const isCaretUnplaced = !editor.isFocused && Selection.atStart(editor.state.doc).eq(editor.state.selection);
  if (isCaretUnplaced) transaction.setSelection(Selection.atStart(transaction.doc));
  editor.view.dispatch(isUndoStep ? beginUndoStep(transaction) : transaction.setMeta('addToHistory', false));
  if (isUndoStep) editor.view.dispatch(beginUndoStep(editor.state.tr).setMeta('addToHistory', false));
}
