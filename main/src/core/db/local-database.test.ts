import { mkdirSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { diagnosticsLogger } from '../diagnostics/logger.ts';
import { LocalDatabase } from './local-database.ts';

let folder: string;
let events: string[];

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'local-db-'));
  events = [];
  vi.spyOn(diagnosticsLogger, 'log').mockImplementation((record) => {
    events.push(`${record.level} ${record.event}`);
  });
});
afterEach(() => rmSync(folder, { recursive: true }));

test('the first start creates the folder and the file', () => {
  const { db, DB_PATH } = new LocalDatabase(path.join(folder, 'a', 'b'));
  expect(DB_PATH).toBe(path.join(folder, 'a', 'b', 'local.db'));
  expect(db.prepare('PRAGMA journal_mode').get()).toEqual({ journal_mode: 'wal' });
  expect(db.prepare('PRAGMA foreign_keys').get()).toEqual({ foreign_keys: 1 });
  expect(db.prepare('PRAGMA busy_timeout').get()).toEqual({ timeout: 5000 });
  db.close();
  expect(events).toEqual([
    'info user_data_path_resolved',
    'info user_data_dir_ready',
    'info local_db_opened',
    'info local_db_ready',
  ]);
});

// Windows has other means, and keeps user data apart by itself.
test.skipIf(process.platform === 'win32')('nobody else can read the folder, whoever has made it', () => {
  const made = path.join(folder, 'made');
  mkdirSync(made, { mode: 0o755 });
  for (const userData of [made, path.join(folder, 'new')]) {
    new LocalDatabase(userData).db.close();
    expect(statSync(userData).mode & 0o777).toBe(0o700);
  }
});

test('a folder that cannot be used ends the opening', () => {
  const file = path.join(folder, 'file');
  writeFileSync(file, '');
  expect(() => new LocalDatabase(path.join(file, 'data'))).toThrow('ENOTDIR');
  expect(events).toEqual(['info user_data_path_resolved', 'fatal user_data_dir_failed']);
});

test('a damaged file is reported and left as it is', () => {
  mkdirSync(folder, { recursive: true });
  writeFileSync(path.join(folder, 'local.db'), 'no database at all, whatever its name says'.repeat(100));
  expect(() => new LocalDatabase(folder)).toThrow('file is not a database');
  expect(events.at(-1)).toBe('fatal local_db_failed');
});
