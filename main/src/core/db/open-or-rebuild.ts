import { rmSync, utimesSync } from 'node:fs';
import { DatabaseSync } from 'node:sqlite';
import { errorConsoleLogger } from '#shared/errors/error-console-logger.ts';

const MEMORY = ':memory:';
const COMPANIONS = ['', '-wal', '-shm'];

/**
 * Opens a database whose content can be found out again: a damaged one is replaced, and where none can be
 * written, as on a full disk, the memory serves until it is closed.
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

/** With the files that SQLite keeps beside it. */
export function removeDatabase(path: string): void {
  for (const suffix of COMPANIONS) rmSync(path + suffix, { force: true });
}
