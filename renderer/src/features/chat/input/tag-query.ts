import type { Editor } from '@tiptap/core';
import type { FileMeta } from '#renderer/features/composer/composer.ts';
import { focusEditor } from '#renderer/shared/keyboard/focus-editor.ts';
import { toNode } from './editor-content.ts';

/** A file name being typed after an "@". It may contain spaces, so its length is limited. */
const typedTag = /(?:^|[\s(:,])@([^@\n\ufffc]{0,60})$/;

/** The text between an "@" and the cursor. Undefined if there is no "@" before it. */
export function tagQueryOf({ state: { selection } }: Editor): string | undefined {
  if (!selection.empty) return undefined;
  const { parent, parentOffset } = selection.$from;
  return typedTag.exec(parent.textBetween(0, parentOffset, undefined, '\ufffc'))?.[1];
}

/** Replaces the "@" and the text after it with a file. */
export function replaceTagQuery(editor: Editor, file: FileMeta): void {
  const query = tagQueryOf(editor) ?? '';
  const to = editor.state.selection.from;
  const range = { from: to - query.length - 1, to };
  focusEditor(editor);
  editor
    .chain()
    .deleteRange(range)
    .insertContent([toNode(file), toNode(' ')])
    .run();
}

/** Moves the cursor to the first "@" without a file, or inserts one. */
export function startTag(editor: Editor): void {
  let place: number | undefined;
  editor.state.doc.descendants((node, position) => {
    const index = node.text?.search(/@(?=\s|$)/) ?? -1;
    if (index !== -1) place ??= position + index + 1;
  });
  focusEditor(editor);
  if (place !== undefined) {
    editor.commands.setTextSelection(place);
    return;
  }
  const { parent, parentOffset } = editor.state.selection.$from;
  const isAfterWord = /\S$/.test(parent.textBetween(0, parentOffset, undefined, ' '));
  editor.commands.insertContent(isAfterWord ? ' @' : '@');
}
