import { TimeSlices } from '#shared/async/time-slices.ts';
import type { FolderScanEntry } from '../contract.ts';
import type { HashStore } from '../hash/store.ts';
import type { SnapshotChange } from './diff.ts';

/**
 * The hashes of the contents that have left the folder for certain. A file of the same size that has not been read yet
 * may be the one that went, under another path.
 */
export async function findGoneHashes(
  changes: readonly SnapshotChange[],
  entries: readonly FolderScanEntry[],
  hashStore: Pick<HashStore, 'get'>,
): Promise<string[]> {
  const slices = new TimeSlices();
  const hashOf = ({ path, size, mtimeMs, ctimeMs }: FolderScanEntry) =>
    hashStore.get(path, size, mtimeMs, ctimeMs)?.hash;
  const gone = new Map<number, Set<string>>();
  for (const { type, entry } of changes) {
    if (slices.isOver) await slices.next();
    const hash = type === 'removed' && hashOf(entry);
    if (hash) gone.set(entry.size, (gone.get(entry.size) ?? new Set()).add(hash));
  }
  if (gone.size === 0) return [];
  for (const entry of entries) {
    if (slices.isOver) await slices.next();
    const alike = entry.error ? undefined : gone.get(entry.size);
    if (!alike) continue;
    const hash = hashOf(entry);
    if (hash) alike.delete(hash);
    else gone.delete(entry.size);
  }
  return [...gone.values()].flatMap((hashes) => [...hashes]);
}
