import { Fragment, type Node } from '@tiptap/pm/model';
import { TableMap } from '@tiptap/pm/tables';
import { type Change, changesBetween } from './changes.ts';
import { contentOf, hasSameContent } from './content.ts';

/** Whether my change may take the place of all that the others did there. */
type MayReplace = (their: Change) => boolean;

/**
 * What two sides made of `base`, with the ids of `theirs`. Where both changed the same place, mine stays if it may
 * replace what they did there, else theirs; without `mayReplace` nobody decides, and the answer is null. Lists and
 * tables are merged item by item and cell by cell.
 */
export function merge(base: Node, mine: Node, theirs: Node, mayReplace?: MayReplace): Node | null {
  const myChanges = changesBetween(base, mine);
  const theirChanges = changesBetween(base, theirs);
  const dropped = new Set<Change>();
  for (const my of myChanges) {
    const met = theirChanges.filter((their) => doMeet(my, their));
    if (met.length === 0) continue;
    const inner = mergeInside(base, my, met, mayReplace);
    if (inner) my.blocks = [inner];
    if (inner || met.every((their) => isSame(my, their)))
      for (const their of inner ? met : [my]) dropped.add(their);
    else if (!mayReplace) return null;
    else for (const change of met.every(mayReplace) ? met : [my]) dropped.add(change);
  }

  /** The others' copy of what neither side changed: it has the latest ids. */
  const unchanged = (index: number) => {
    if (theirChanges.some(({ from, to }) => from <= index && index < to)) return base.child(index);
    const earlier = theirChanges.filter(({ to }) => to <= index);
    return theirs.child(
      earlier.reduce((at, { from, to, blocks }) => at + blocks.length - (to - from), index),
    );
  };
  const changes = [...myChanges, ...theirChanges].filter((change) => !dropped.has(change));
  changes.sort((a, b) => a.from - b.from || a.to - b.to);
  const blocks: Node[] = [];
  let at = 0;
  for (const change of [...changes, { from: base.childCount, to: base.childCount, blocks: [] }]) {
    for (; at < change.from; at += 1) blocks.push(unchanged(at));
    blocks.push(...change.blocks);
    at = change.to;
  }
  return base.type.create(base.attrs, blocks, base.marks);
}

/** Whether two sides changed different places, down to whole lists and tables. */
export function areApart(base: Node, mine: Node, theirs: Node): boolean {
  const theirChanges = changesBetween(base, theirs);
  return changesBetween(base, mine).every((my) => !theirChanges.some((their) => doMeet(my, their)));
}

function doMeet(a: Change, b: Change): boolean {
  // Who can tell where a new block belongs when its neighbours are new as well?
  const room = a.isInPlace || b.isInPlace ? 0 : 1;
  return a.from < b.to + room && b.from < a.to + room;
}

function isSame(a: Change, b: Change): boolean {
  return (
    a.from === b.from &&
    a.to === b.to &&
    a.blocks.length === b.blocks.length &&
    a.blocks.every((block, index) => hasSameContent(block, b.blocks[index] as Node))
  );
}

/** Both changed the inside of the same list, quote or table: there they may have been at different places. */
function mergeInside(base: Node, my: Change, met: readonly Change[], mayReplace?: MayReplace): Node | null {
  const [their] = met;
  if (!their || met.length > 1 || !my.isInPlace || !their.isInPlace) return null;
  const [before, mine, theirs] = [base.child(my.from), my.blocks[0], their.blocks[0]];
  if (!mine || !theirs || before.isTextblock || before.isLeaf) return null;
  const attrs = mergeAttributes(before, mine, theirs);
  const merged = attrs && merge(before, mine, theirs, mayReplace);
  const block = merged?.type.create(attrs, merged.content, merged.marks);
  return block && isSound(block) ? block : null;
}

function mergeAttributes(before: Node, mine: Node, theirs: Node): Node['attrs'] | null {
  const [old, my, their] = [before, mine, theirs].map((node) => contentOf(node.copy(Fragment.empty)));
  if (my === old || my === their) return theirs.attrs;
  return their === old ? { ...mine.attrs, canvasNid: theirs.attrs.canvasNid } : null;
}

/** A row that one side added has too few cells where the other side added a column. */
function isSound(block: Node): boolean {
  if (!block.type.validContent(block.content)) return false;
  return block.type.spec.tableRole !== 'table' || TableMap.get(block).problems === null;
}
