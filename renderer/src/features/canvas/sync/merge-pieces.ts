import { hasSameContent } from './content.ts';
import { type Hunk, hunksBetween } from './hunks.ts';
import { commonContainers, hasContent, keysOf, type Line, type Piece } from './pieces.ts';

/** Whose words are kept where both sides replaced the same ones. */
export type Winner = 'mine' | 'theirs';

/** A piece of the merged text, as it is in the common base and on each side that has it. */
export interface MergedPiece {
  base?: Piece;
  mine?: Piece;
  theirs?: Piece;
}

interface Change extends Hunk {
  pieces: Piece[];
  isDropped: boolean;
}

/**
 * Leaves out what either side has deleted, and adds what either has written, only once if both wrote the same. Returns
 * null if both replaced the same words differently and there is no winner.
 */
export function mergePieces(
  base: readonly Piece[],
  mine: readonly Piece[],
  theirs: readonly Piece[],
  winner?: Winner,
): MergedPiece[] | null {
  const myChanges = changesOf(base, mine);
  const theirChanges = changesOf(base, theirs);
  for (const my of myChanges) {
    for (const their of theirChanges) {
      if (my.to < their.from || their.to < my.from) continue;
      const isSameChange = my.from === their.from && my.to === their.to && isSame(my.pieces, their.pieces);
      if (!isSameChange && !isContradiction(base, my, their)) continue;
      if (!isSameChange && !winner) return null;
      (isSameChange || winner === 'theirs' ? my : their).isDropped = true;
    }
  }

  dropLinesRestoredTwice(myChanges, theirChanges);
  const [myPlaces, theirPlaces] = [placesIn(base, myChanges), placesIn(base, theirChanges)];
  const merged: MergedPiece[] = [];
  const [myRuns, theirRuns] = [runsOf(myChanges), runsOf(theirChanges)];
  for (let index = 0; index <= base.length; index += 1) {
    const [my, their] = [myRuns.get(index), theirRuns.get(index)];
    // Text that one side added to a line stays in that line, before new lines of the other side.
    for (const piece of headOf(their)) merged.push({ theirs: piece });
    for (const piece of headOf(my)) merged.push({ mine: piece });
    const myLines: MergedPiece[] = restOf(my).map((piece) => ({ mine: piece }));
    const theirLines: MergedPiece[] = restOf(their).map((piece) => ({ theirs: piece }));
    // A new item at the end of a list comes before a new paragraph below the list.
    const isMineFirst = depthOf(restOf(my)) > depthOf(restOf(their));
    // There can be more lines than a function takes arguments.
    for (const piece of isMineFirst ? [...myLines, ...theirLines] : [...theirLines, ...myLines]) {
      merged.push(piece);
    }
    const [myPlace, theirPlace] = [myPlaces[index] ?? -1, theirPlaces[index] ?? -1];
    const isKept =
      (myPlace >= 0 && theirPlace >= 0) ||
      (myPlace >= 0 && isWrittenIn(base, index, theirPlaces, myRuns)) ||
      (theirPlace >= 0 && isWrittenIn(base, index, myPlaces, theirRuns));
    if (isKept) merged.push({ base: base[index], mine: mine[myPlace], theirs: theirs[theirPlace] });
  }
  return merged;
}

/**
 * Both sides may bring back the same deleted line, one by an undo and the other by restoring a version. Such a line is
 * recognised by its id, and added only once.
 */
function dropLinesRestoredTwice(myChanges: readonly Change[], theirChanges: readonly Change[]): void {
  const known = new Map(
    theirChanges.flatMap(({ pieces }) =>
      pieces.flatMap(({ line, isBeginning }) =>
        isBeginning && line.id !== null ? [[line.id, line.node]] : [],
      ),
    ),
  );
  for (const change of myChanges) {
    const back = new Set<Line>();
    for (const { line, isBeginning } of change.pieces) {
      const other = isBeginning && line.id !== null && known.get(line.id);
      if (other && hasSameContent(line.node, other)) back.add(line);
    }
    if (back.size) change.pieces = change.pieces.filter(({ line }) => !back.has(line));
  }
}

/** Counts the containers that the first new line shares with the line before it. */
function depthOf([first]: readonly Piece[]): number {
  return first ? commonContainers(first.line.previous, first.line) : 0;
}

type Runs = ReadonlyMap<number, readonly Piece[]>;

function runsOf(changes: readonly Change[]): Runs {
  return new Map(changes.flatMap(({ from, pieces, isDropped }) => (isDropped ? [] : [[from, pieces]])));
}

/** Whether one side wrote in a line whose text the other side has deleted. Such a line is kept. */
function isWrittenIn(
  base: readonly Piece[],
  beginning: number,
  places: readonly number[],
  runs: Runs,
): boolean {
  if (!base[beginning]?.isBeginning) return false;
  for (let at = beginning + 1; ; at += 1) {
    if (headOf(runs.get(at)).some(hasContent)) return true;
    const piece = base[at];
    if (!piece || piece.isBeginning || (hasContent(piece) && (places[at] as number) >= 0)) return false;
  }
}

function changesOf(base: readonly Piece[], side: readonly Piece[]): Change[] {
  if (isSame(base, side)) return [];
  const changes: Change[] = [];
  for (const hunk of alignPieces(base, side)) {
    const change = { ...hunk, pieces: side.slice(hunk.newFrom, hunk.newTo), isDropped: false };
    const last = changes.at(-1);
    // If the words before and after a space were replaced, the space counts as replaced, too.
    if (
      last &&
      isReplacement(base, last) &&
      isReplacement(base, change) &&
      isBlank(base, last.to, hunk.from)
    ) {
      last.to = hunk.to;
      last.newTo = hunk.newTo;
      last.pieces = side.slice(last.newFrom, last.newTo);
    } else changes.push(change);
  }
  return changes;
}

/** Matches words and lines with known ids first. Spaces are so frequent that they would pair unrelated text. */
function alignPieces(base: readonly Piece[], side: readonly Piece[]): Hunk[] {
  const [before, after] = keysOf(base, side);
  const isSame = (i: number, j: number) => before[i] === after[j];
  const isDistinctive = (keys: readonly string[]) => (piece: Piece, index: number) =>
    hasContent(piece) || (piece.isBeginning && keys[index] !== piece.key) ? [index] : [];
  const [old, now] = [base.flatMap(isDistinctive(before)), side.flatMap(isDistinctive(after))];
  const hunks: Hunk[] = [];
  let [from, newFrom] = [0, 0];
  const alignUpTo = (to: number, newTo: number) => {
    const inner = hunksBetween(to - from, newTo - newFrom, (i, j) => isSame(from + i, newFrom + j));
    for (const hunk of inner) {
      hunks.push({
        from: from + hunk.from,
        to: from + hunk.to,
        newFrom: newFrom + hunk.newFrom,
        newTo: newFrom + hunk.newTo,
      });
    }
    [from, newFrom] = [to, newTo];
  };
  const distinctive = hunksBetween(old.length, now.length, (i, j) =>
    isSame(old[i] as number, now[j] as number),
  );
  let [i, j] = [0, 0];
  for (const hunk of [...distinctive, { from: old.length, to: 0, newFrom: 0, newTo: 0 }]) {
    for (; i < hunk.from; i += 1, j += 1) alignUpTo(old[i] as number, now[j] as number);
    [i, j] = [hunk.to, hunk.newTo];
  }
  alignUpTo(base.length, side.length);
  return hunks;
}

function isReplacement(base: readonly Piece[], { from, to, pieces }: Change): boolean {
  return pieces.some(hasContent) && base.slice(from, to).some(hasContent);
}

function isBlank(base: readonly Piece[], from: number, to: number): boolean {
  return base.slice(from, to).every(({ key, isBeginning }) => !isBeginning && /^\s$/.test(key));
}

function isContradiction(base: readonly Piece[], my: Change, their: Change): boolean {
  const common = base.slice(Math.max(my.from, their.from), Math.min(my.to, their.to));
  return common.some(hasContent) && my.pieces.some(hasContent) && their.pieces.some(hasContent);
}

function isSame(a: readonly Piece[], b: readonly Piece[]): boolean {
  return a.length === b.length && a.every(({ key }, index) => key === b[index]?.key);
}

/** The index of each piece of `base` on the changed side, or -1 if it was deleted there. */
function placesIn(base: readonly Piece[], changes: readonly Change[]): number[] {
  const places: number[] = [];
  let shift = 0;
  for (const { from, to, newTo } of [...changes, { from: base.length, to: base.length, newTo: 0 }]) {
    while (places.length < from) places.push(places.length + shift);
    while (places.length < to) places.push(-1);
    shift = newTo - to;
  }
  return places;
}

/** The pieces before the first new line. */
function headOf(run: readonly Piece[] = []): readonly Piece[] {
  const next = run.findIndex(({ isBeginning }) => isBeginning);
  return next < 0 ? run : run.slice(0, next);
}

function restOf(run: readonly Piece[] = []): readonly Piece[] {
  return run.slice(headOf(run).length);
}
