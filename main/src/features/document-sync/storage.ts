import { readdirSync, rmSync, statSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { errorConsoleLogger } from '#shared/errors/error-console-logger.ts';

const MAX_AGE_MS = 30 * 24 * 60 * 60 * 1000;
const MEMORY = ':memory:';
const COMPANIONS = ['', '-wal', '-shm'];

export type DocSyncPlaces = ReturnType<typeof resolveDocSyncPlaces>;

/** Where the databases of the projects lie. Development runs and the builds of other channels have their own. */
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

/** A project that was not opened for long is read anew when it is. */
export function cleanupStaleDocSyncDatabases(folder: string, now = Date.now()): void {
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name);
    try {
      if (entry.isDirectory()) cleanupStaleDocSyncDatabases(path, now);
      else if (entry.isFile() && entry.name.endsWith('.db') && now - statSync(path).mtimeMs > MAX_AGE_MS) {
        removeDatabase(path);
      }
    } catch {
      // It costs some space, no more.
    }
  }
}

/**
 * Opens a project's database and what is kept in it. All of that can be found out again, so a damaged one is
 * replaced, and where none can be written, as on a full disk, the memory serves until the project is closed.
 */
export function openOrRebuild<Stores>(path: string, openStores: (db: DatabaseSync) => Stores): Stores {
  try {
    return open(path, openStores);
  } catch (error) {
    errorConsoleLogger.warn(error);
  }
  try {
    removeDatabase(path);
    return open(path, openStores);
  } catch (error) {
    errorConsoleLogger.warn(error);
    return open(MEMORY, openStores);
  }
}

function open<Stores>(path: string, openStores: (db: DatabaseSync) => Stores): Stores {
  const db = new DatabaseSync(path);
  try {
    db.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; PRAGMA busy_timeout = 5000');
    const stores = openStores(db);
    // Its age is counted from the last time that somebody needed it.
    if (path !== MEMORY) utimesSync(path, new Date(), new Date());
    return stores;
  } catch (error) {
    db.close();
    throw error;
  }
}

function removeDatabase(path: string): void {
  for (const suffix of COMPANIONS) rmSync(path + suffix, { force: true });
}
