import type { Editor } from '@tiptap/core';
import type { EditorView } from '@tiptap/pm/view';

/** The view while the editor is there: commands that focus or measure do nothing without one. */
export function getEditorView(editor: Editor | null): EditorView | null {
  return editor && !editor.isDestroyed ? editor.view : null;
}
