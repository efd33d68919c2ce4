import { existsSync, mkdirSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import { createTempDirectory } from '#main/features/diagnostics/testing/temp-directory.ts';
import { openOrRebuild } from '../../core/db/open-or-rebuild.ts';
import { cleanupStaleDocSyncDatabases } from './storage.ts';

const DAY = 24 * 60 * 60 * 1000;

function openNotes(path: string): DatabaseSync {
  return openOrRebuild(path, (db) => {
    db.exec('CREATE TABLE IF NOT EXISTS notes (text)');
    return db;
  });
}

test('databases that nobody has opened for a month go, with what belongs to them', () => {
  const folder = createTempDirectory();
  const old = join(folder, 'production-stable', 'proj_1.db');
  const recent = join(folder, 'production-stable', 'proj_2.db');
  mkdirSync(join(folder, 'production-stable'));
  for (const path of [old, recent]) {
    openNotes(path).close();
    for (const suffix of ['-wal', '-shm']) writeFileSync(path + suffix, '');
  }
  const now = Date.now();
  utimesSync(old, 0, (now - 31 * DAY) / 1000);
  utimesSync(recent, 0, (now - 29 * DAY) / 1000);
  openNotes(recent).close();
  cleanupStaleDocSyncDatabases(folder, now + 5 * DAY);
  const exist = [old, `${old}-wal`, `${old}-shm`, recent].map((path) => existsSync(path));
  expect(exist).toEqual([false, false, false, true]);
});

test('a damaged database is replaced, and one that cannot be written is kept in memory', () => {
  const path = join(createTempDirectory(), 'proj_1.db');
  writeFileSync(path, 'no database');
  const rebuilt = openNotes(path);
  rebuilt.exec("INSERT INTO notes VALUES ('kept')");
  rebuilt.close();
  const again = openNotes(path);
  expect(again.prepare('SELECT text FROM notes').get()).toEqual({ text: 'kept' });
  again.close();

  const inMemory = openNotes(join(path, 'below a file.db'));
  expect(inMemory.location()).toBeNull();
  inMemory.close();
});
