import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { removeDatabase } from '../../core/db/open-or-rebuild.ts';

const MAX_AGE_MS = 30 * 24 * 60 * 60 * 1000;

export type DocSyncPlaces = ReturnType<typeof resolveDocSyncPlaces>;

/**
 * Where the databases of the projects lie. Development runs and the builds of other channels have their
 * own.
 */
export function resolveDocSyncPlaces({
  userDataPath,
  isPackaged,
  releaseChannel,
}: {
  userDataPath: string;
  isPackaged: boolean;
  releaseChannel: string;
}) {
  const cacheRootDir = join(userDataPath, 'doc-sync');
  const storageNamespace = `${isPackaged ? 'production' : 'development'}-${releaseChannel}`;
  return { cacheRootDir, storageNamespace, dbDir: join(cacheRootDir, storageNamespace) };
}

/** Deletes the databases of projects that were not opened for long; they are rebuilt when needed. */
export function cleanupStaleDocSyncDatabases(folder: string, now = Date.now()): void {
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name);
    try {
      if (entry.isDirectory()) cleanupStaleDocSyncDatabases(path, now);
      else if (entry.isFile() && entry.name.endsWith('.db') && now - statSync(path).mtimeMs > MAX_AGE_MS) {
        removeDatabase(path);
      }
    } catch {
      // A database that stays only takes up space.
    }
  }
}
