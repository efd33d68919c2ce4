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
  // A text that grows must not push a caret along that nobody has placed yet, such as into a table.
  const isCaretPlaced = editor.isFocused || !firstPlace(editor.state.doc)?.eq(editor.state.selection);
  const place = firstPlace(transaction.doc);
  if (!isCaretPlaced && place) transaction.setSelection(place);
  editor.view.dispatch(isUndoStep ? beginUndoStep(transaction) : transaction.setMeta('addToHistory', false));
  if (isUndoStep) editor.view.dispatch(beginUndoStep(editor.state.tr).setMeta('addToHistory', false));
}

/** The beginning of the text outside tables, whose tools would open around the caret. */
function firstPlace(document: Node): Selection | null {
  let position = 0;
  for (const block of document.children) {
    if (block.type.name !== 'table') return Selection.findFrom(document.resolve(position), 1, true);
    position += block.nodeSize;
  }
  return null;
}
