import type { TimeSlices } from '#shared/async/time-slices.ts';

type Compare<Item> = (a: Item, b: Item) => number;

/** Sorted in one go, which takes no longer than a slice. */
const RUN_LENGTH = 1000;

/** Sorts as `toSorted` does, without keeping the page from its user. */
export async function sortInSlices<Item>(
  items: readonly Item[],
  compare: Compare<Item>,
  slices: TimeSlices,
): Promise<Item[]> {
  let runs: Item[][] = [];
  for (let start = 0; start < items.length; start += RUN_LENGTH) {
    runs.push(items.slice(start, start + RUN_LENGTH).sort(compare));
    if (slices.isOver) await slices.next();
  }
  while (runs.length > 1) {
    const merged: Item[][] = [];
    for (let i = 0; i < runs.length; i += 2) {
      merged.push(await merge(runs[i] ?? [], runs[i + 1] ?? [], compare, slices));
    }
    runs = merged;
  }
  return runs[0] ?? [];
}

async function merge<Item>(
  left: readonly Item[],
  right: readonly Item[],
  compare: Compare<Item>,
  slices: TimeSlices,
): Promise<Item[]> {
  const merged: Item[] = [];
  let next = 0;
  for (const item of left) {
    for (; next < right.length && compare(right[next] as Item, item) < 0; next += 1) {
      merged.push(right[next] as Item);
      if (slices.isOver) await slices.next();
    }
    merged.push(item);
    if (slices.isOver) await slices.next();
  }
  return merged.concat(right.slice(next));
}
