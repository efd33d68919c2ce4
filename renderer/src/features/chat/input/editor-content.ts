/*
 * Translates a question between the composer's lines of text and file tags and the editor's JSON,
 * in which a line is a paragraph.
 */
import type { JSONContent } from '@tiptap/core';
import type { FileMeta, InputDocument } from '#renderer/features/composer/composer.ts';

/** Converts a question to the editor's format, with one paragraph for each line. */
export function toEditorContent(document: InputDocument): JSONContent {
  const paragraphs = document.map((line) => ({ type: 'paragraph', content: line.map(toNode) }));
  // Without this an empty question would give a document with no paragraph to type in.
  return { type: 'doc', content: paragraphs.length > 0 ? paragraphs : [{ type: 'paragraph' }] };
}

export function fromEditorContent({ content = [] }: JSONContent): InputDocument {
  // A blank line has no content and becomes an empty array, so it is kept.
  return content.map(({ content: nodes = [] }) =>
    nodes.map((node) => (node.type === 'fileTag' ? (node.attrs as FileMeta) : (node.text ?? ''))),
  );
}

export function toNode(part: string | FileMeta): JSONContent {
  return typeof part === 'string' ? { type: 'text', text: part } : { type: 'fileTag', attrs: part };
}
