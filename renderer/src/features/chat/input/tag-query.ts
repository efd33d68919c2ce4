import type { Editor } from '@tiptap/core';
import type { FileMeta } from '#renderer/features/composer/composer.ts';
import { toNode } from './editor-content.ts';

/** Names may hold blanks, but nobody types so much of one. */
const typedTag = /(?:^|[\s(:,])@([^@\n\ufffc]{0,60})$/;

/** What stands between an "@" and the caret; absent when the caret is elsewhere. */
export function tagQueryOf({ state: { selection } }: Editor): string | undefined {
  if (!selection.empty) return undefined;
  const { parent, parentOffset } = selection.$from;
  return typedTag.exec(parent.textBetween(0, parentOffset, undefined, '\ufffc'))?.[1];
}

/** Puts a file in the place of the "@" and what was typed after it. */
export function replaceTagQuery(editor: Editor, file: FileMeta): void {
  const query = tagQueryOf(editor) ?? '';
  const to = editor.state.selection.from;
  const range = { from: to - query.length - 1, to };
  editor
    .chain()
    .focus()
    .deleteRange(range)
    .insertContent([toNode(file), toNode(' ')])
    .run();
}

/** Goes to the first "@" that waits for a file, or begins one. */
export function startTag(editor: Editor): void {
  let place: number | undefined;
  editor.state.doc.descendants((node, position) => {
    const index = node.text?.search(/@(?=\s|$)/) ?? -1;
    if (index !== -1) place ??= position + index + 1;
  });
  if (place !== undefined) {
    editor.chain().setTextSelection(place).focus().run();
    return;
  }
  const { parent, parentOffset } = editor.state.selection.$from;
  const isAfterWord = /\S$/.test(parent.textBetween(0, parentOffset, undefined, ' '));
  editor
    .chain()
    .focus()
    .insertContent(isAfterWord ? ' @' : '@')
    .run();
}
