import { Fragment, type Node } from '@tiptap/pm/model';
import { readNodeId } from '../model/node-ids.ts';

const contents = new WeakMap<Node, string>();

/** The content of a node as text, without the ids of its blocks. Cached, since nodes never change. */
export function contentOf(node: Node): string {
  const known = contents.get(node);
  if (known !== undefined) return known;
  const content =
    node.isTextblock || node.isLeaf
      ? withoutIds(node)
      : `${withoutIds(node.copy(Fragment.empty))}[${node.children.map(contentOf).join()}]`;
  contents.set(node, content);
  return content;
}

function withoutIds(node: Node): string {
  return JSON.stringify(node, (key, value) => (key === 'canvasNid' ? undefined : value));
}

/** Compares documents block by block, since the text of a whole document is long and changes with every key. */
export function hasSameContent(a: Node, b: Node): boolean {
  if (a === b) return true;
  if (a.type.name === 'doc') return haveSameContent(a.children, b.children);
  return contentOf(a) === contentOf(b);
}

function haveSameContent(a: readonly Node[], b: readonly Node[]): boolean {
  return a.length === b.length && a.every((node, index) => hasSameContent(node, b[index] as Node));
}

/** Whether two documents are equal, apart from block ids and the empty paragraphs that editors add at the end. */
export function areAlike(a: Node, b: Node): boolean {
  if (a === b) return true;
  const [one, other] = [withoutEnd(a), withoutEnd(b)];
  return (
    one.length === other.length && one.every((block, index) => hasSameContent(block, other[index] as Node))
  );
}

function withoutEnd({ children }: Node): readonly Node[] {
  const last = children.findLastIndex(({ type, childCount }) => type.name !== 'paragraph' || childCount > 0);
  return last + 1 === children.length ? children : children.slice(0, last + 1);
}

const ids = new WeakMap<Node, readonly number[]>();

/** The id of a block, or those of the blocks in it if it has none, like a bullet list or a table row. */
export function idsIn(node: Node): readonly number[] {
  const known = ids.get(node);
  if (known) return known;
  const own = readNodeId(node);
  const found = own ? [own] : node.children.flatMap(idsIn);
  ids.set(node, found);
  return found;
}
