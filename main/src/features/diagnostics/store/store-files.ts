import { existsSync, readdirSync, renameSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { diagnosticsStorageLimits } from '../storage-limits.ts';
import { formatLocalDate } from './local-date.ts';

const STORE_NAME = /^diagnostic-(\d{4}-\d{2}-\d{2})(\.\d+)?\.db$/;

/** Suffixes of SQLite's journal files. */
export const sqliteCompanions = ['-wal', '-shm'] as const;

export interface ClosedDb {
  localDate: string;
  dbPath: string;
}

export interface MoveAsideResult {
  oversized: boolean;
  moved: boolean;
  fileBytes: number;
  targetPath?: string;
}

export function dailyDbPath(dbDir: string, date: string): string {
  return join(dbDir, `diagnostic-${date}.db`);
}

/** Size of a store including its journal. */
export function dbFileBytes(path: string): number {
  return fileBytes(path) + fileBytes(`${path}-wal`);
}

/** Renames a store, so that a new one can be created for the same day. */
export function moveOversizedDbAside(
  path: string,
  now: number,
  { onlyIfOversized = false }: { onlyIfOversized?: boolean } = {},
): MoveAsideResult {
  const fileBytes = dbFileBytes(path);
  const oversized = fileBytes > diagnosticsStorageLimits.dailyDbMaxBytes;
  if ((onlyIfOversized && !oversized) || !existsSync(path)) return { oversized, moved: false, fileBytes };

  const targetPath = freeAsidePath(path, now);
  const moved = moveTogether([...sqliteCompanions, ''].map((suffix) => [path + suffix, targetPath + suffix]));
  return moved ? { oversized, moved, fileBytes, targetPath } : { oversized, moved, fileBytes };
}

/** Stores of past days, and those that were renamed. */
export function listClosedDailyDbs(dbDir: string, currentDate: string): ClosedDb[] {
  return readdirSync(dbDir, { withFileTypes: true })
    .filter((entry) => entry.isFile())
    .flatMap(({ name }) => {
      const [, localDate, asideMark] = STORE_NAME.exec(name) ?? [];
      if (!localDate || !isCalendarDate(localDate) || (!asideMark && localDate >= currentDate)) return [];
      return [{ localDate, dbPath: join(dbDir, name) }];
    })
    .sort((a, b) => (a.dbPath < b.dbPath ? -1 : 1));
}

/** Avoids a collision if two stores are renamed in the same millisecond. */
function freeAsidePath(path: string, now: number): string {
  const target = path.replace(/\.db$/, `.${now}.db`);
  return existsSync(target) ? freeAsidePath(path, now + 1) : target;
}

function moveTogether(moves: readonly (readonly [from: string, to: string])[]): boolean {
  const done: (readonly [from: string, to: string])[] = [];
  try {
    for (const move of moves) {
      if (!existsSync(move[0])) continue;
      renameSync(...move);
      done.push(move);
    }
    return true;
  } catch {
    for (const [from, to] of done.reverse()) moveBack(from, to);
    return false;
  }
}

function moveBack(from: string, to: string): void {
  try {
    renameSync(to, from);
  } catch {
    // Renaming back may fail for the same reason. The file is then cleaned up later.
  }
}

/** Rejects dates such as 2025-02-30, which `Date` would accept as 2 March. */
function isCalendarDate(date: string): boolean {
  return formatLocalDate(new Date(`${date}T00:00:00`).getTime()) === date;
}

/** An inaccessible file counts as missing; opening it will report the error. */
function fileBytes(path: string): number {
  try {
    return statSync(path).size;
  } catch {
    return 0;
  }
}
