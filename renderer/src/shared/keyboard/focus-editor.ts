import type { Editor } from '@tiptap/core';

/**
 * Takes the very next key into the text. The editor's `focus` command alone waits for a frame, and keys typed before
 * that would be lost. It is still needed where a dialog that closes takes the focus along.
 */
export function focusEditor(editor: Editor): void {
  editor.view.focus();
  editor.commands.focus(null, { scrollIntoView: false });
}
