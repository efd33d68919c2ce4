import { rmSync, utimesSync } from 'node:fs';
import { DatabaseSync } from 'node:sqlite';
import { errorConsoleLogger } from '#shared/log/error-console-logger.ts';

const MEMORY = ':memory:';
const COMPANIONS = ['', '-wal', '-shm'];

/**
 * Opens a database that only caches data: a damaged file is deleted and created anew. If no file can be
 * written, for instance on a full disk, the database is kept in memory.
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
    // Stale databases are cleaned up by the time of their last use.
    if (path !== MEMORY) utimesSync(path, new Date(), new Date());
    return stores;
  } catch (error) {
    db.close();
    throw error;
  }
}

/** Also deletes the journal files of SQLite. */
export function removeDatabase(path: string): void {
  for (const suffix of COMPANIONS) rmSync(path + suffix, { force: true });
}
