import type { Node } from '@tiptap/pm/model';
import { leafText, readNodeId } from '../model/node-ids.ts';

/** A block to which the service has given an id. */
export interface IdBlock {
  node: Node;
  position: number;
  nid: number;
  parent: Node | null;
}

/**
 * Finds the innermost block with an id at a position. Between two blocks, "start" finds the later one and "end" the
 * earlier one.
 */
export function findNodeIdBlock(doc: Node, position: number, side: 'start' | 'end'): IdBlock | null {
  const shift = side === 'start' ? 0 : 1;
  let found: IdBlock | null = null;
  doc.nodesBetween(
    Math.max(position - 1, 0),
    Math.min(position + 1, doc.content.size),
    (node, at, parent) => {
      const nid = readNodeId(node);
      const isAround = at + shift <= position && position <= at + node.nodeSize - 1 + shift;
      if (nid !== null && isAround && (!found || at > found.position))
        found = { node, position: at, nid, parent };
    },
  );
  return found;
}

/** The empty paragraph that the editor adds at the end has no id, so the block before it is used instead. */
export function findSelectionEndBlock(doc: Node, to: number): IdBlock | null {
  const found = findNodeIdBlock(doc, to, 'end');
  const { lastChild } = doc;
  if (found || !lastChild || to !== doc.content.size - 1) return found;
  if (lastChild.type.name !== 'paragraph' || lastChild.childCount > 0 || readNodeId(lastChild)) return null;
  const start = doc.content.size - lastChild.nodeSize;
  return findNodeIdBlock(doc, start, 'end') ?? findNodeIdBlock(doc, start - 1, 'end');
}

export function blockTextLength(block: Node): number {
  return textOffset(block, block.content.size);
}

/** The length of the block's text before a position of the document. */
export function textOffsetInBlock({ node, position }: IdBlock, at: number): number {
  return textOffset(node, Math.min(Math.max(at - position - 1, 0), node.content.size));
}

function textOffset(block: Node, to: number): number {
  return block.textBetween(0, to, '\n', leafText).length;
}
