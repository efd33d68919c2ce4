import type { Node } from '@tiptap/pm/model';
import { hunksBetween } from './hunks.ts';
import { hasContent, type Piece, piecesOf } from './pieces.ts';

/**
 * Guesses which of several changed versions of `base` somebody else went on with in `text`. Returns undefined if `text`
 * rather comes from `base` itself: a wrong guess would take new words of the version for deleted ones, so most of them
 * have to be in `text`.
 */
export function findAncestor<Version extends { readonly content: Node }>(
  base: Node,
  versions: readonly Version[],
  text: Node,
): Version | undefined {
  if (versions.length === 0) return;
  const [old, now] = [piecesOf(base.children), piecesOf(text.children)];
  const newWords = wordsAdded(old, now);
  let found: Version | undefined;
  let fewest = countDifferences(old, now);
  for (const version of versions) {
    const pieces = piecesOf(version.content.children);
    const words = [...wordsAdded(old, pieces)];
    const differences = countDifferences(pieces, now);
    const isMostThere = words.length < 2 * words.filter((word) => newWords.has(word)).length;
    if (differences >= fewest || (words.length > 0 && !isMostThere)) continue;
    fewest = differences;
    found = version;
  }
  return found;
}

/** The words that are in the changed text more often than before. */
function wordsAdded(before: readonly Piece[], after: readonly Piece[]): Set<string> {
  const left = new Map<string, number>();
  for (const { key } of before) left.set(key, (left.get(key) ?? 0) + 1);
  const added = new Set<string>();
  for (const piece of after.filter(hasContent)) {
    const count = left.get(piece.key) ?? 0;
    if (count === 0) added.add(piece.key);
    else left.set(piece.key, count - 1);
  }
  return added;
}

function countDifferences(before: readonly Piece[], after: readonly Piece[]): number {
  const hunks = hunksBetween(before.length, after.length, (i, j) => before[i]?.key === after[j]?.key);
  return hunks.reduce((sum, { from, to, newFrom, newTo }) => sum + Math.max(to - from, newTo - newFrom), 0);
}
