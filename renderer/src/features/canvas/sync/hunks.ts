/**
 * A difference between two lists: the entries `from` up to `to` were replaced by those from `newFrom` up to `newTo`.
 */
export interface Hunk {
  from: number;
  to: number;
  newFrom: number;
  newTo: number;
}

/** If there are more, everything between the common beginning and the common end counts as replaced. */
const MOST_DIFFERENCES = 2_000;

/**
 * Finds the fewest differences between two lists with Myers' algorithm, which is fast where little has changed.
 * `isSame` compares an index of the first list with one of the second.
 */
export function hunksBetween(
  before: number,
  after: number,
  isSame: (before: number, after: number) => boolean,
): Hunk[] {
  const shorter = Math.min(before, after);
  let start = 0;
  while (start < shorter && isSame(start, start)) start += 1;
  let end = 0;
  while (end < shorter - start && isSame(before - 1 - end, after - 1 - end)) end += 1;
  const [rows, columns] = [before - start - end, after - start - end];
  if (rows === 0 && columns === 0) return [];
  const whole = { from: start, to: start + rows, newFrom: start, newTo: start + columns };
  if (rows === 0 || columns === 0) return [whole];
  const rounds = findPath(rows, columns, (i, j) => isSame(start + i, start + j));
  return rounds ? hunksOf(rounds, whole) : [whole];
}

/**
 * For each number of differences, how far the comparison gets on every diagonal. Null if there are too many of them.
 */
function findPath(
  rows: number,
  columns: number,
  isSame: (i: number, j: number) => boolean,
): Int32Array[] | null {
  const rounds: Int32Array[] = [];
  for (let differences = 0; differences <= MOST_DIFFERENCES; differences += 1) {
    const reached = new Int32Array(2 * differences + 1);
    for (let diagonal = -differences; diagonal <= differences; diagonal += 2) {
      let i = differences === 0 ? 0 : startOn(rounds.at(-1) as Int32Array, diagonal).i;
      let j = i - diagonal;
      while (i < rows && j < columns && isSame(i, j)) {
        i += 1;
        j += 1;
      }
      reached[diagonal + differences] = i;
      if (i >= rows && j >= columns) return [...rounds, reached];
    }
    rounds.push(reached);
  }
  return null;
}

/** Continues from the neighbouring diagonal that got further, by a deletion or an insertion. */
function startOn(last: Int32Array, diagonal: number): { i: number; isDeletion: boolean } {
  const middle = (last.length - 1) / 2;
  const above = last[diagonal + 1 + middle] ?? -1;
  const below = last[diagonal - 1 + middle] ?? -1;
  return above > below ? { i: above, isDeletion: false } : { i: below + 1, isDeletion: true };
}

/** Follows the path from its end to its beginning, and joins neighbouring differences. */
function hunksOf(rounds: Int32Array[], { from, to, newFrom, newTo }: Hunk): Hunk[] {
  const hunks: Hunk[] = [];
  let [i, j] = [to - from, newTo - newFrom];
  for (let differences = rounds.length - 1; differences > 0; differences -= 1) {
    const start = startOn(rounds[differences - 1] as Int32Array, i - j);
    const [first, newFirst] = start.isDeletion
      ? [start.i - 1, start.i - (i - j)]
      : [start.i, start.i - (i - j) - 1];
    const [last, newLast] = start.isDeletion ? [first + 1, newFirst] : [first, newFirst + 1];
    const next = hunks.at(-1);
    if (next?.from === from + last && next.newFrom === newFrom + newLast) {
      next.from = from + first;
      next.newFrom = newFrom + newFirst;
    } else {
      hunks.push({
        from: from + first,
        to: from + last,
        newFrom: newFrom + newFirst,
        newTo: newFrom + newLast,
      });
    }
    [i, j] = [first, newFirst];
  }
  return hunks.reverse();
}
