import { renameSync, rmSync } from 'node:fs';
import type { DatabaseSync } from 'node:sqlite';

/** SQLITE_CORRUPT and SQLITE_NOTADB. */
const DAMAGED = [11, 26];
/** The low byte of an extended result code is the primary code. */
const PRIMARY_CODE_MASK = 0xff;

/** Suffixes of the database and its journal files. */
const COMPANIONS = ['', '-wal', '-shm', '-journal'];

/**
 * Opens a database that the application can't start without. A damaged file is renamed, and `open` creates a
 * new one in its place.
 */
export function openOrReplace(
  file: string,
  open: (file: string) => DatabaseSync,
  onReplace: (damage: unknown, setAsideAs: string) => void,
): DatabaseSync {
  try {
    return openVerified(file, open);
  } catch (error) {
    if (!isDamage(error)) throw error;
    const setAsideAs = file.replace(/(\.db)?$/, '.damaged$1');
    for (const companion of COMPANIONS) {
      rmSync(setAsideAs + companion, { force: true });
      moveIfThere(file + companion, setAsideAs + companion);
    }
    onReplace(error, setAsideAs);
    return openVerified(file, open);
  }
}

/** Reads the whole file: damage beyond the first page would otherwise surface only after start-up. */
function openVerified(file: string, open: (file: string) => DatabaseSync): DatabaseSync {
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
  return typeof errcode === 'number' && DAMAGED.includes(errcode & PRIMARY_CODE_MASK);
}

function moveIfThere(from: string, to: string): void {
  try {
    renameSync(from, to);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
  }
}
