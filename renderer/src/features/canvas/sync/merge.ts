import { Fragment, type Node } from '@tiptap/pm/model';
import { fixedTables, withoutTrailingParagraphs } from '../model/added-by-editor.ts';
import { blocksOf } from './build-blocks.ts';
import { hasSameContent, idsIn } from './content.ts';
import { type Hunk, hunksBetween } from './hunks.ts';
import { mergePieces, type Winner } from './merge-pieces.ts';
import { piecesOf } from './pieces.ts';

type Blocks = readonly Node[];

/** Neighbouring blocks of the common text of which a side has changed some. */
interface Region {
  from: number;
  to: number;
  isMine: boolean;
}

/**
 * What two sides made of `base`, with the ids of `theirs`. All that either has written is there once, and what either
 * has deleted is gone. Only where both put other words in place of the same ones somebody has to decide: without a
 * winner the answer is null.
 */
export function merge(base: Node, mine: Node, theirs: Node, winner?: Winner): Node | null {
  // The empty paragraphs that an editor keeps at the end are nobody's change. The caret may stand in them.
  const [old, my, their] = [base, mine, theirs].map(withoutTrailingParagraphs) as [Blocks, Blocks, Blocks];
  const [myHunks, theirHunks] = [changedBlocks(old, my), changedBlocks(old, their)];
  const blocks: Node[] = [];
  let at = 0;
  for (const { from, to, isMine } of regionsOf(myHunks, theirHunks)) {
    const [start, end] = [placeOf(from, theirHunks, false), placeOf(to, theirHunks, true)];
    blocks.push(...their.slice(at, start));
    at = end;
    if (!isMine) {
      blocks.push(...their.slice(start, end));
      continue;
    }
    const mine = my.slice(placeOf(from, myHunks, false), placeOf(to, myHunks, true));
    const merged = mergeBlocks(theirs, [old.slice(from, to), mine, their.slice(start, end)], winner);
    if (!merged) return null;
    blocks.push(...merged);
  }
  blocks.push(...their.slice(at));
  const theirBlanks = Math.max(0, countBlanks(blocks) - countBlanks(my));
  blocks.push(...mine.children.slice(my.length + theirBlanks));
  return theirs.type.createAndFill(theirs.attrs, blocks);
}

function countBlanks(blocks: Blocks): number {
  const last = blocks.findLastIndex(({ type, childCount }) => type.name !== 'paragraph' || childCount > 0);
  return blocks.length - last - 1;
}

/** By their ids as well: an empty paragraph is like any other, and would pair what has nothing in common. */
function changedBlocks(before: Blocks, after: Blocks): Hunk[] {
  return hunksBetween(before.length, after.length, (i, j) => {
    const [old, now] = [before[i] as Node, after[j] as Node];
    return old === now || (hasSameContent(old, now) && `${idsIn(old)}` === `${idsIn(now)}`);
  });
}

function regionsOf(myHunks: readonly Hunk[], theirHunks: readonly Hunk[]): Region[] {
  const all = [
    ...myHunks.map(({ from, to }) => ({ from, to, isMine: true })),
    ...theirHunks.map(({ from, to }) => ({ from, to, isMine: false })),
  ].sort((a, b) => a.from - b.from || a.to - b.to);
  const regions: Region[] = [];
  for (const region of all) {
    const last = regions.at(-1);
    if (last && region.from <= last.to) {
      last.to = Math.max(last.to, region.to);
      last.isMine ||= region.isMine;
    } else regions.push(region);
  }
  return regions;
}

/** Where a place between two blocks is on one side: before or behind all that was put there. */
function placeOf(place: number, hunks: readonly Hunk[], isBehind: boolean): number {
  const last = hunks.findLast(({ from, to }) => (isBehind ? to <= place : from < place));
  return last ? place + last.newTo - last.to : place;
}

function mergeBlocks(
  doc: Node,
  [base, mine, theirs]: readonly [Blocks, Blocks, Blocks],
  winner?: Winner,
): Blocks | null {
  const pieces = mergePieces(piecesOf(base), piecesOf(mine), piecesOf(theirs), winner);
  if (!pieces) return null;
  const blocks = blocksOf(pieces, doc.type.schema);
  // A row that one side added has too few cells where the other added a column.
  return fixedTables(doc.copy(Fragment.from(blocks))).children;
}
