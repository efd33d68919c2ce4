import { mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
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

test('an unusable folder aborts opening', () => {
  const file = path.join(folder, 'file');
  writeFileSync(file, '');
  expect(() => new LocalDatabase(path.join(file, 'data'))).toThrow('ENOTDIR');
  expect(events).toEqual(['info user_data_path_resolved', 'fatal user_data_dir_failed']);
});

test.each([
  ['no database at all', () => Buffer.from('no database, whatever its name says'.repeat(100))],
  ['broken behind its first page', (whole: Buffer) => whole.fill(7, 4096)],
])('a file that is %s is renamed and replaced by a new one', (_name, damage) => {
  const { db, DB_PATH } = new LocalDatabase(folder);
  db.exec('CREATE TABLE config (key TEXT PRIMARY KEY, value TEXT)');
  db.exec("INSERT INTO config VALUES ('language', 'ko')");
  db.close();
  const damaged = damage(readFileSync(DB_PATH));
  writeFileSync(DB_PATH, damaged);

  const { db: next } = new LocalDatabase(folder);
  expect(next.prepare('SELECT count(*) AS count FROM sqlite_schema').get()).toEqual({ count: 0 });
  next.close();
  expect(readFileSync(path.join(folder, 'local.damaged.db'))).toEqual(damaged);
  expect(events).toContain('error local_db_replaced');
  expect(events.at(-1)).toBe('info local_db_ready');
});
