import type { Node } from '@tiptap/pm/model';
import type { EditorState, Transaction } from '@tiptap/pm/state';
import { Transform } from '@tiptap/pm/transform';
import { changesBetween } from './changes.ts';
import { hasSameContent } from './content.ts';
import { hunksBetween } from './hunks.ts';
import { piecesOf } from './pieces.ts';

/**
 * Turns the editor's document into another one by changing only what differs, so that the caret stays where it is. The
 * block in which a syllable is being composed, and those around it, get their new ids later, since browsers would
 * double the syllable.
 */
export function changeDocument(
  { doc, selection, tr }: EditorState,
  document: Node,
  isComposing: boolean,
): Transaction {
  const changes = changeWithin(doc, document) ?? changeBlocks(doc, document);
  for (const step of changes.steps) tr.step(step);
  stampIds(tr, tr.doc, document, isComposing ? tr.mapping.map(selection.head) : null);
  return tr;
}

/** Returns null if a step in between would leave a block with invalid content. */
function changeWithin(doc: Node, document: Node): Transform | null {
  const transform = new Transform(doc);
  try {
    changeContent(transform, doc, document, 0);
  } catch {
    return null;
  }
  return hasSameContent(transform.doc, document) ? transform : null;
}

function changeBlocks(doc: Node, document: Node): Transform {
  const transform = new Transform(doc);
  const isSame = (i: number, j: number) => hasSameContent(doc.child(i), document.child(j));
  const hunks = hunksBetween(doc.childCount, document.childCount, isSame);
  const positions = positionsIn(doc.children);
  for (const { from, to, newFrom, newTo } of hunks.reverse()) {
    const blocks = document.children.slice(newFrom, newTo);
    transform.replaceWith(positions[from] as number, positions[to] as number, blocks);
  }
  return transform;
}

/** Copies the block ids of `wanted` to `shown`, which has the same content. */
function stampIds(tr: Transaction, shown: Node, wanted: Node, composedAt: number | null, start = 0): void {
  let position = start;
  for (const [index, node] of shown.children.entries()) {
    const { canvasNid } = wanted.child(index).attrs;
    const isAroundComposed =
      composedAt !== null && position < composedAt && composedAt < position + node.nodeSize;
    if (node !== wanted.child(index)) {
      if (canvasNid !== node.attrs.canvasNid && !isAroundComposed) {
        tr.setNodeAttribute(position, 'canvasNid', canvasNid);
      }
      if (!node.isTextblock) stampIds(tr, node, wanted.child(index), composedAt, position + 1);
    }
    position += node.nodeSize;
  }
}

/** Goes from the last child to the first, so that the positions of those before stay valid. */
function changeContent(tr: Transform, before: Node, after: Node, start: number): void {
  const positions = positionsIn(before.children, start);
  for (const { from, to, blocks, isInPlace } of changesBetween(before, after).reverse()) {
    const position = positions[from] as number;
    const [old, block] = [before.child(Math.min(from, before.childCount - 1)), blocks[0]];
    if (isInPlace && block && !block.isLeaf) changeNode(tr, old, block, position);
    else tr.replaceWith(position, positions[to] as number, blocks);
  }
}

function changeNode(tr: Transform, before: Node, after: Node, position: number): void {
  if (after.isTextblock) changeText(tr, before, after, position + 1);
  else changeContent(tr, before, after, position + 1);
  const attrs = { ...after.attrs, canvasNid: before.attrs.canvasNid };
  const isMarked =
    before.type !== after.type ||
    Object.entries(attrs).some(([name, value]) => !isEqual(value, before.attrs[name]));
  if (isMarked) tr.setNodeMarkup(position, after.type, attrs);
}

/** Replaces only the words that differ, so that the caret stays in its word. */
function changeText(tr: Transform, before: Node, after: Node, start: number): void {
  const [old, now] = [before, after].map((line) => wordsIn(line)) as [Node[], Node[]];
  const [positions, newPositions] = [positionsIn(old, start), positionsIn(now)];
  const hunks = hunksBetween(old.length, now.length, (i, j) => (old[i] as Node).eq(now[j] as Node));
  for (const { from, to, newFrom, newTo } of hunks.reverse()) {
    const slice = after.slice(newPositions[newFrom] as number, newPositions[newTo] as number);
    tr.replace(positions[from] as number, positions[to] as number, slice);
  }
}

function wordsIn(line: Node): Node[] {
  return piecesOf([line]).flatMap(({ node, isBeginning }) => (isBeginning ? [] : [node]));
}

/** The position of each node, and the end of the last one. */
function positionsIn(nodes: readonly Node[], start = 0): number[] {
  const positions = [start];
  for (const { nodeSize } of nodes) positions.push((positions.at(-1) as number) + nodeSize);
  return positions;
}

/** Compares attributes, which are plain values or records of them. */
function isEqual(a: unknown, b: unknown): boolean {
  return a === b || JSON.stringify(a) === JSON.stringify(b);
}
