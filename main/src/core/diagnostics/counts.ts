/** Counts occurrences by key, for summaries. */
export class Counts {
  readonly #counts = new Map<string, number>();

  get size(): number {
    return this.#counts.size;
  }

  add(key: string): void {
    this.#counts.set(key, (this.#counts.get(key) ?? 0) + 1);
  }

  /** Sorted by count, then by key. */
  ordered(maxCount = Infinity): Record<string, number> {
    const ordered = [...this.#counts].sort(
      ([a, countOfA], [b, countOfB]) => countOfB - countOfA || (a < b ? -1 : 1),
    );
    return Object.fromEntries(ordered.slice(0, maxCount));
  }
}

/** Counts occurrences by key, sorted by count. */
export function toOrderedCounts(keys: Iterable<string>, maxCount?: number): Record<string, number> {
  const counts = new Counts();
  for (const key of keys) counts.add(key);
  return counts.ordered(maxCount);
}
