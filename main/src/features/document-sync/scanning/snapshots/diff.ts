/*
 * Compares two snapshots of a folder and lists what was added, modified or removed. One pass over
 * the current entries finds the first two, a second over the previous ones finds what is missing
 * now. Both may pause between entries, so neither snapshot may be changed until the promise
 * settles.
 */
import { TimeSlices } from '#shared/async/time-slices.ts';
import { isSameFile } from '../../../../core/user-files/is-same-file.ts';
import type { SnapshotDiffCounts } from '../contract.ts';
import type { FolderSnapshot, SnapshotEntry } from './snapshot.ts';

export type SnapshotChange =
  | { type: 'added' | 'removed'; entry: SnapshotEntry }
  | { type: 'modified'; entry: SnapshotEntry; previous: SnapshotEntry };

/** Paths compare as they are spelled, so a renamed file is one that went and one that came. */
export async function diffSnapshots(
  previous: FolderSnapshot,
  current: FolderSnapshot,
): Promise<SnapshotChange[]> {
  const changes: SnapshotChange[] = [];
  const slices = new TimeSlices();
  for (const entry of current.entries.values()) {
    if (slices.isOver) await slices.next();
    // Relies on the map being keyed by the entry's own path.
    const known = previous.entries.get(entry.path);
    if (!known) changes.push({ type: 'added', entry });
    else if (!isSameFile(known, entry)) changes.push({ type: 'modified', entry, previous: known });
  }
  // Removals come after all other changes, in the order of the previous snapshot.
  for (const entry of previous.entries.values()) {
    if (slices.isOver) await slices.next();
    if (!current.entries.has(entry.path)) changes.push({ type: 'removed', entry });
  }
  return changes;
}

export function countSnapshotDiff(changes: readonly SnapshotChange[]): SnapshotDiffCounts {
  const counts: SnapshotDiffCounts = { added: 0, modified: 0, removed: 0 };
  // The change types double as the names of the counters, so a new type needs a counter too. A
  // renamed file adds one to added and one to removed.
  for (const { type } of changes) counts[type]++;
  return counts;
}
