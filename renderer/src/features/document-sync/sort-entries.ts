import type { InvalidFile } from '#renderer/features/project/documents.ts';
import { TimeSlices } from '#shared/async/time-slices.ts';
import type { FileTreeEntry } from '#shared/ipc/namespaces/doc-sync.ts';

/** Tells the files of a tree that questions can cover from those that they can't. */
export async function sortEntries(entries: readonly FileTreeEntry[]) {
  const slices = new TimeSlices();
  const syncable = new Set<string>();
  const deferred = new Set<string>();
  const invalid: InvalidFile[] = [];
  let fileCount = 0;
  for (const { path, isFolder, deferred: isDeferred, errorKey, errorParams = {} } of entries) {
    if (isFolder) continue;
    fileCount += 1;
    // What could be read once is still known to the service, whatever keeps it from being read now.
    if (!errorKey || isDeferred) syncable.add(path);
    if (isDeferred) deferred.add(path);
    if (errorKey) invalid.push({ filePath: path, errorKey, errorParams });
    if (slices.isOver) await slices.next();
  }
  return { fileCount, syncable, deferred, invalid };
}
