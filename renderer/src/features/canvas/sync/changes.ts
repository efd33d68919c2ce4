import type { Node } from '@tiptap/pm/model';
import { hasSameContent, idsIn } from './content.ts';

/** Blocks of a node, from one up to another, and what stands there instead. */
export interface Change {
  from: number;
  to: number;
  blocks: readonly Node[];
  /** One block that is still the same one, by its ids. */
  isInPlace: boolean;
}

/** Both alike and at the same place weigh more than the same block with another content. */
const ALIKE = 2;
const SAME = 1;

/** What was done to the children of a node, told in as few blocks as possible. */
export function changesBetween(before: Node, after: Node): Change[] {
  const [a, b] = [before.children, after.children];
  const most = Math.min(a.length, b.length);
  let start = 0;
  while (start < most && hasSameContent(a[start] as Node, b[start] as Node)) start += 1;
  let end = 0;
  while (end < most - start && hasSameContent(a.at(-1 - end) as Node, b.at(-1 - end) as Node)) end += 1;
  const [aEnd, bEnd] = [a.length - end, b.length - end];

  const width = bEnd - start + 1;
  const likenesses = new Uint8Array((aEnd - start) * width);
  /** How alike what follows can be. */
  const best = new Uint32Array((aEnd - start + 1) * width);
  for (let i = aEnd - start - 1; i >= 0; i -= 1) {
    for (let j = width - 2; j >= 0; j -= 1) {
      const at = i * width + j;
      const likeness = likenessOf(a[start + i] as Node, b[start + j] as Node);
      likenesses[at] = likeness;
      const paired = likeness && likeness + (best[at + width + 1] as number);
      best[at] = Math.max(paired, best[at + width] as number, best[at + 1] as number);
    }
  }

  const changes: Change[] = [];
  let open: { from: number; to: number; blocks: Node[]; isInPlace: false } | undefined;
  for (let i = start, j = start; i < aEnd || j < bEnd; ) {
    const at = (i - start) * width + j - start;
    const likeness = i < aEnd && j < bEnd ? (likenesses[at] as number) : 0;
    if (likeness && likeness + (best[at + width + 1] as number) === best[at]) {
      if (likeness === SAME) changes.push({ from: i, to: i + 1, blocks: [b[j] as Node], isInPlace: true });
      open = undefined;
      i += 1;
      j += 1;
      continue;
    }
    if (!open) {
      open = { from: i, to: i, blocks: [], isInPlace: false };
      changes.push(open);
    }
    if (j === bEnd || (i < aEnd && (best[at + width] as number) >= (best[at + 1] as number))) {
      i += 1;
      open.to = i;
    } else {
      open.blocks.push(b[j] as Node);
      j += 1;
    }
  }
  return changes;
}

function likenessOf(a: Node, b: Node): number {
  if (hasSameContent(a, b)) return ALIKE;
  const ids = idsIn(b);
  return a.type === b.type && idsIn(a).some((id) => ids.includes(id)) ? SAME : 0;
}
