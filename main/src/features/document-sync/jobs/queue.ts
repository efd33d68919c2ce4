import { Heap } from './heap.ts';

const MIB = 1024 * 1024;
const BUCKET_LIMITS = [MIB, 10 * MIB, 100 * MIB];

interface Place {
  isFirst: boolean;
  round: number;
  bucket: number;
  size: number;
  token: number;
}

/**
 * Gives small and large files in turn, so that neither keep the others waiting: in each round one of every
 * size that is there. Items are never taken out; whoever takes one sees whether it still counts.
 */
export class JobQueue<Item> {
  readonly #heap = new Heap<Place & { item: Item }>(isBefore);
  #rounds = BUCKET_LIMITS.concat(0).map(() => 0);
  #lastToken = 0;

  /** `isFirst` puts it ahead of all that are not. */
  push(item: Item, size: number, isFirst = false): void {
    const bucket = sizeBucketOf(size);
    const round = this.#rounds[bucket] ?? 0;
    this.#rounds[bucket] = round + 1;
    this.#heap.push({ item, isFirst, round, bucket, size, token: ++this.#lastToken });
  }

  pop(): Item | undefined {
    return this.#heap.pop()?.item;
  }

  /** Removes all items and starts the rounds again. */
  clear(): void {
    this.#heap.clear();
    this.#rounds.fill(0);
  }
}

function isBefore(a: Place, b: Place): boolean {
  if (a.isFirst !== b.isFirst) return a.isFirst;
  return (a.round - b.round || a.bucket - b.bucket || a.size - b.size || a.token - b.token) < 0;
}

function sizeBucketOf(size: number): number {
  const bucket = BUCKET_LIMITS.findIndex((limit) => size < limit);
  return bucket === -1 && size >= 0 ? BUCKET_LIMITS.length : Math.max(0, bucket);
}
