import { renameSync, rmSync } from 'node:fs';
import type { DatabaseSync } from 'node:sqlite';

/** SQLite's codes for a file whose content is broken, or never was a database. */
const DAMAGED = [11, 26];
/** The rest of an error's code says more about its kind. */
const KIND_OF_ERROR = 0xff;

/** What SQLite keeps beside a database. */
const COMPANIONS = ['', '-wal', '-shm', '-journal'];

/**
 * Opens a database without which the application could not start. A damaged one is set aside under another name,
 * and `open` makes a new one in its place.
 */
export function openOrReplace(
  file: string,
  open: (file: string) => DatabaseSync,
  onReplace: (damage: unknown, setAsideAs: string) => void,
): DatabaseSync {
  try {
    return openWhole(file, open);
  } catch (error) {
    if (!isDamage(error)) throw error;
    const setAsideAs = file.replace(/(\.db)?$/, '.damaged$1');
    for (const companion of COMPANIONS) {
      rmSync(setAsideAs + companion, { force: true });
      moveIfThere(file + companion, setAsideAs + companion);
    }
    onReplace(error, setAsideAs);
    return openWhole(file, open);
  }
}

/** Damage behind the first page would show only when somebody reads it, too late to begin anew. */
function openWhole(file: string, open: (file: string) => DatabaseSync): DatabaseSync {
  const db = open(file);
  try {
    const { quick_check: finding } = db.prepare('PRAGMA quick_check(1)').get() ?? {};
    if (finding !== 'ok') throw Object.assign(new Error(`${finding}`), { errcode: DAMAGED[0] });
    return db;
  } catch (error) {
    db.close();
    throw error;
  }
}

function isDamage(error: unknown): boolean {
  const { errcode } = error as { errcode?: unknown };
  return typeof errcode === 'number' && DAMAGED.includes(errcode & KIND_OF_ERROR);
}

function moveIfThere(from: string, to: string): void {
  try {
    renameSync(from, to);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
  }
}
