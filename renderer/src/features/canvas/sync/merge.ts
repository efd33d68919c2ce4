import { Fragment, type Node } from '@tiptap/pm/model';
import { fixedTables, withoutTrailingParagraphs } from '../model/added-by-editor.ts';
import { blocksOf } from './build-blocks.ts';
import { hasSameContent, idsIn } from './content.ts';
import { type Hunk, hunksBetween } from './hunks.ts';
import { mergePieces, type Winner } from './merge-pieces.ts';
import { piecesOf } from './pieces.ts';

type Blocks = readonly Node[];

/** A range of blocks in the common base, and which sides have changed something in it. */
interface Region {
  from: number;
  to: number;
  isMine: boolean;
  isTheirs: boolean;
}

/**
 * Merges two documents that are both based on `base`: keeps what either side has written, leaves out what either has
 * deleted, and takes the ids of `theirs`. Returns null if both replaced the same words and there is no `winner`.
 */
export function merge(base: Node, mine: Node, theirs: Node, winner?: Winner): Node | null {
  // Editors add empty paragraphs at the end, which are no changes. Mine are added again below, as the caret may be in
  // them.
  const [old, my, their] = [base, mine, theirs].map(withoutTrailingParagraphs) as [Blocks, Blocks, Blocks];
  const [myHunks, theirHunks] = [changedBlocks(old, my), changedBlocks(old, their)];
  const parts: Blocks[] = [];
  let at = 0;
  for (const { from, to, isMine, isTheirs } of regionsOf(myHunks, theirHunks)) {
    const [start, end] = [placeOf(from, theirHunks, false), placeOf(to, theirHunks, true)];
    parts.push(their.slice(at, start));
    at = end;
    if (!isMine) {
      parts.push(their.slice(start, end));
      continue;
    }
    const mine = my.slice(placeOf(from, myHunks, false), placeOf(to, myHunks, true));
    if (!isTheirs) {
      parts.push(mine);
      continue;
    }
    const merged = mergeBlocks(theirs, [old.slice(from, to), mine, their.slice(start, end)], winner);
    if (!merged) return null;
    parts.push(merged);
  }
  const blocks = [...parts, their.slice(at)].flat();
  const theirBlanks = Math.max(0, countBlanks(blocks) - countBlanks(my));
  const myBlanks = mine.children.slice(my.length + theirBlanks);
  return theirs.type.createAndFill(theirs.attrs, [...blocks, ...myBlanks]);
}

function countBlanks(blocks: Blocks): number {
  const last = blocks.findLastIndex(({ type, childCount }) => type.name !== 'paragraph' || childCount > 0);
  return blocks.length - last - 1;
}

/** Compares the ids as well: empty paragraphs are all alike, and would pair unrelated places. */
function changedBlocks(before: Blocks, after: Blocks): Hunk[] {
  return hunksBetween(before.length, after.length, (i, j) => {
    const [old, now] = [before[i] as Node, after[j] as Node];
    return old === now || (hasSameContent(old, now) && `${idsIn(old)}` === `${idsIn(now)}`);
  });
}

function regionsOf(myHunks: readonly Hunk[], theirHunks: readonly Hunk[]): Region[] {
  const all = [
    ...myHunks.map(({ from, to }) => ({ from, to, isMine: true, isTheirs: false })),
    ...theirHunks.map(({ from, to }) => ({ from, to, isMine: false, isTheirs: true })),
  ].sort((a, b) => a.from - b.from || a.to - b.to);
  const regions: Region[] = [];
  for (const region of all) {
    const last = regions.at(-1);
    if (last && region.from <= last.to) {
      last.to = Math.max(last.to, region.to);
      last.isMine ||= region.isMine;
      last.isTheirs ||= region.isTheirs;
    } else regions.push(region);
  }
  return regions;
}

/**
 * Converts a position between two blocks of the common base to the changed side, before or behind what was inserted
 * there.
 */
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
  // If one side added a row and the other a column, the new row lacks a cell.
  return fixedTables(doc.copy(Fragment.from(blocks))).children;
}
