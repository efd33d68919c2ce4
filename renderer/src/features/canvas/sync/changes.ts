import type { Node } from '@tiptap/pm/model';
import { hasSameContent, idsIn } from './content.ts';
import { hunksBetween } from './hunks.ts';

/** Replaces the children `from` up to `to` of a node by `blocks`. */
export interface Change {
  from: number;
  to: number;
  blocks: readonly Node[];
  /** Whether a block was edited and not replaced by another one. */
  isInPlace: boolean;
}

/** Finds the changes between the children of two nodes, with as few blocks as possible. */
export function changesBetween(before: Node, after: Node): Change[] {
  const [a, b] = [before.children, after.children];
  const areSame =
    (compare: (one: Node, other: Node) => boolean, start = 0, newStart = 0) =>
    (i: number, j: number) =>
      compare(a[start + i] as Node, b[newStart + j] as Node);
  const changes: Change[] = [];
  for (const { from, to, newFrom, newTo } of hunksBetween(a.length, b.length, areSame(hasSameContent))) {
    let [i, j] = [from, newFrom];
    const changeInPlace = (end: number) => {
      for (; i < end; i += 1, j += 1)
        changes.push({ from: i, to: i + 1, blocks: [b[j] as Node], isInPlace: true });
    };
    const replaced = hunksBetween(to - from, newTo - newFrom, areSame(isSameBlock, from, newFrom));
    for (const hunk of replaced) {
      changeInPlace(from + hunk.from);
      [i, j] = [from + hunk.to, newFrom + hunk.newTo];
      const blocks = b.slice(newFrom + hunk.newFrom, j);
      changes.push({ from: from + hunk.from, to: i, blocks, isInPlace: false });
    }
    changeInPlace(to);
  }
  return changes;
}

/** A block that changes from one of these types to the other is still the same block. */
const interchangeable = [
  ['paragraph', 'heading'],
  ['bulletList', 'orderedList'],
];

function haveCommonBlock(a: readonly Node[], b: readonly Node[]): boolean {
  return a.some((block) => b.some((other) => hasSameContent(block, other)));
}

function isSameBlock(a: Node, b: Node): boolean {
  const isOfKind =
    a.type === b.type ||
    interchangeable.some((names) => names.includes(a.type.name) && names.includes(b.type.name));
  if (!isOfKind) return false;
  const ids = idsIn(b);
  // When Enter splits an item, both halves have the same id until the next save.
  return (
    idsIn(a).some((id) => ids.includes(id)) || (!a.isTextblock && haveCommonBlock(a.children, b.children))
  );
}
