export type AlignmentStep = 'equal' | 'delete' | 'insert';

type IsEqual = (before: number, after: number) => boolean;
type LengthFrom = (before: number, after: number) => number;

/**
 * Finds the steps that turn one list into the other and keep their longest common subsequence. If there are several
 * ways, deletions come first. `isEqual` compares an index of the first list with one of the second.
 */
export function alignSequences(before: number, after: number, isEqual: IsEqual): AlignmentStep[] {
  const work = alignStepwise(before, after, isEqual);
  for (;;) {
    const { done, value } = work.next();
    if (done) return value;
  }
}

/** Like `alignSequences`, but yields now and then, so that the caller can pause the work on long lists. */
export function* alignStepwise(
  before: number,
  after: number,
  isEqual: IsEqual,
): Generator<void, AlignmentStep[]> {
  const lengthFrom = yield* commonLengths(before, after, isEqual);
  const steps: AlignmentStep[] = [];
  let [i, j] = [0, 0];
  while (i < before && j < after) {
    if (isEqual(i, j)) {
      steps.push('equal');
      i += 1;
      j += 1;
    } else if (lengthFrom(i + 1, j) >= lengthFrom(i, j + 1)) {
      steps.push('delete');
      i += 1;
    } else {
      steps.push('insert');
      j += 1;
    }
  }
  return [...steps, ...Array(before - i).fill('delete'), ...Array(after - j).fill('insert')];
}

/**
 * Returns a function that gives the length of the longest common subsequence after two indices. Only the part between
 * the common beginning and the common end needs a table: the beginning is matched without lengths, and after an index
 * in the common end, all of the shorter rest matches.
 */
function* commonLengths(before: number, after: number, isEqual: IsEqual): Generator<void, LengthFrom> {
  const shorter = Math.min(before, after);
  let start = 0;
  while (start < shorter && isEqual(start, start)) start += 1;
  let end = 0;
  while (end < shorter - start && isEqual(before - 1 - end, after - 1 - end)) end += 1;
  const [rows, columns] = [before - end - start, after - end - start];
  const width = columns + 1;
  const lengths = new Uint32Array((rows + 1) * width);
  for (let i = rows - 1; i >= 0; i -= 1) {
    yield;
    for (let j = columns - 1; j >= 0; j -= 1) {
      const at = i * width + j;
      lengths[at] = isEqual(start + i, start + j)
        ? (lengths[at + width + 1] as number) + 1
        : Math.max(lengths[at + width] as number, lengths[at + 1] as number);
    }
  }
  return (i, j) =>
    i <= before - end && j <= after - end
      ? end + (lengths[(i - start) * width + j - start] as number)
      : Math.min(before - i, after - j);
}
