import { TimeSlices } from '#shared/async/time-slices.ts';
import type { FolderScanEntry } from '../contract.ts';
import type { HashStore } from '../hash/store.ts';
import type { SnapshotChange } from './diff.ts';

/**
 * The hashes of the contents that have left the folder for certain. A file that has not been read yet may be the one that
 * went, under another path, if it is as large and as old: moving a file keeps its time.
 */
export async function findGoneHashes(
  changes: readonly SnapshotChange[],
  entries: readonly FolderScanEntry[],
  hashStore: Pick<HashStore, 'get'>,
): Promise<string[]> {
  const slices = new TimeSlices();
  const hashOf = ({ path, size, mtimeMs, ctimeMs }: FolderScanEntry) =>
    hashStore.get(path, size, mtimeMs, ctimeMs)?.hash;
  const gone = new Set<string>();
  const sizes = new Set<number>();
  const byStamp = new Map<string, string[]>();
  for (const { type, entry } of changes) {
    if (slices.isOver) await slices.next();
    const hash = type === 'removed' && hashOf(entry);
    if (!hash) continue;
    gone.add(hash);
    sizes.add(entry.size);
    const stamp = stampOf(entry);
    const alike = byStamp.get(stamp);
    if (alike) alike.push(hash);
    else byStamp.set(stamp, [hash]);
  }
  if (gone.size === 0) return [];
  for (const entry of entries) {
    if (slices.isOver) await slices.next();
    if (entry.error || !sizes.has(entry.size)) continue;
    const hash = hashOf(entry);
    if (hash) {
      gone.delete(hash);
      continue;
    }
    const stamp = stampOf(entry);
    for (const alike of byStamp.get(stamp) ?? []) gone.delete(alike);
    byStamp.delete(stamp);
  }
  return [...gone];
}

function stampOf({ size, mtimeMs }: FolderScanEntry): string {
  return `${size} ${Math.trunc(mtimeMs)}`;
}
