export type AlignmentStep = 'equal' | 'delete' | 'insert';

type IsEqual = (before: number, after: number) => boolean;
type LengthFrom = (before: number, after: number) => number;

/**
 * The steps from one list to the other over their longest common subsequence; where both ways are as long, deletions
 * come first. Asks `isEqual` about indices of the two lists.
 */
export function alignSequences(before: number, after: number, isEqual: IsEqual): AlignmentStep[] {
  const work = alignStepwise(before, after, isEqual);
  for (;;) {
    const { done, value } = work.next();
    if (done) return value;
  }
}

/** The same for long lists: whoever runs it may pause between two steps of the work. */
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
 * How long the common subsequence of what follows two places can be. Only the part between the common beginning and
 * the common end needs a table: whoever stands before the end has all of it before them, and of whoever stands in it
 * everything that is left has its match.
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
