import type { Editor } from '@tiptap/core';
import type { EditorView } from '@tiptap/pm/view';

/** The editor's view, or null after the editor has ended. Commands that focus or measure do nothing then. */
export function getEditorView(editor: Editor | null): EditorView | null {
  return editor && !editor.isDestroyed ? editor.view : null;
}
