import { Extension } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';

/** The blocks to which the service gives ids. */
export const nodeIdTypes: readonly string[] = [
  'paragraph',
  'heading',
  'blockquote',
  'listItem',
  'codeBlock',
  'horizontalRule',
  'table',
];

/** The ids come from the service when the canvas is saved. The editor keeps them, and never creates any. */
export const canvasNidAttributes = Extension.create({
  name: 'canvasNidAttributes',
  addGlobalAttributes: () => [
    {
      types: [...nodeIdTypes],
      attributes: {
        canvasNid: {
          default: null,
          parseHTML: parseNodeId,
          renderHTML: ({ canvasNid }) => (isNodeId(canvasNid) ? { 'data-nid': `${canvasNid}` } : {}),
        },
      },
    },
  ],
});

function parseNodeId(element: HTMLElement): number | null {
  const id = Number(element.getAttribute('data-nid') || Number.NaN);
  return isNodeId(id) ? id : null;
}

export function readNodeId({ attrs }: Node): number | null {
  return isNodeId(attrs.canvasNid) ? attrs.canvasNid : null;
}

function isNodeId(id: unknown): id is number {
  return Number.isInteger(id) && (id as number) > 0;
}

/** A hard break counts as a line break in the text of a block. */
export function leafText(leaf: Node): string {
  return leaf.type.name === 'hardBreak' ? '\n' : '';
}
