import { opendir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { deletePath } from '../store/delete-path.ts';

const DELETIONS_AT_ONCE = 1000;

/** A directory and the kind of files to delete from it. */
export interface TempCleanupTarget {
  directory: string;
  maxAgeMs: number;
  match: (fileName: string) => boolean;
}

/** Deletes old files directly in a directory; answers their number. */
export async function cleanupOldFiles(
  directory: string,
  { maxAgeMs, now, match }: Omit<TempCleanupTarget, 'directory'> & { now: number },
): Promise<number> {
  let removed = 0;
  let found: string[] = [];
  const deleteFound = async () => {
    removed += (await Promise.all(found.map(deletePath))).filter(Boolean).length;
    found = [];
  };
  for await (const entry of await opendir(directory).catch(() => [])) {
    const path = join(directory, entry.name);
    if (!entry.isFile() || !match(entry.name) || !(await isOlderThan(path, now - maxAgeMs))) continue;
    found.push(path);
    if (found.length === DELETIONS_AT_ONCE) await deleteFound();
  }
  await deleteFound();
  return removed;
}

async function isOlderThan(path: string, ts: number): Promise<boolean> {
  const stats = await stat(path).catch(() => undefined);
  return stats !== undefined && stats.mtimeMs < ts;
}
