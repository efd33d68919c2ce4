/*
 * Runs HashService with a real SQLite database, real files in a temporary folder and a native
 * hasher pool, and mocks only the logger. The helper write makes a file with a chosen time and
 * returns its entry; open builds a new store and service over the same database, which stands for
 * a restart. Most tests therefore calculate, dispose of the store, and open again to see what has
 * lasted.
 */
import { mkdirSync, rmSync, statSync, truncateSync, utimesSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createTempDirectory } from '#main/features/diagnostics/testing/temp-directory.ts';
import type { DiagnosticRecord } from '#shared/diagnostics/event.ts';
import { diagnosticsLogger } from '../../../../core/diagnostics/logger.ts';
import { HashCacheSummary } from './cache-summary.ts';
import { HasherRuntimeMonitor } from './monitor/runtime-monitor.ts';
import { NativeHasher } from './native-hasher.ts';
import { HashService } from './service.ts';
import { HashStore } from './store.ts';
import { NativeHasherPool } from './threads/hasher-pool.ts';

/**
 * The files hold a single letter, so the digest tells which content was really read.
 */
const MD5_OF_A = '0cc175b9c0f1b6a831c399e269772661';
const MD5_OF_B = '92eb5ffee6ae2fec3ad71c777531578f';
let folder: string;
let db: DatabaseSync;
let pool: NativeHasherPool;
let logged: DiagnosticRecord[];

beforeEach(() => {
  logged = [];
  vi.spyOn(diagnosticsLogger, 'log').mockImplementation((record) => void logged.push(record));
  folder = createTempDirectory();
  db = new DatabaseSync(path.join(folder, 'sync.db'));
  // With a single thread a second file has to wait for the first, which the test of giving up
  // relies on.
  pool = new NativeHasherPool({ hashMode: 'md5', maxWorkers: 1 });
  mkdirSync(path.join(folder, 'docs'));
});
afterEach(async () => {
  if (db.isOpen) db.close();
  // One test has already closed the pool by then, so closing has to bear being repeated.
  await pool.close();
});

/**
 * Only the database and the pool are shared between two calls; another algorithmVersion makes the
 * store treat the hashes already there as unknown.
 */
function open(algorithmVersion = '1') {
  const store = new HashStore(db, { algorithmVersion });
  const hasher = new NativeHasher(pool, new HasherRuntimeMonitor(pool));
  return { store, service: new HashService({ store, hasher, cacheSummary: new HashCacheSummary() }) };
}

function write(name: string, content: string, mtime = 1.5) {
  const file = path.join(folder, 'docs', name);
  writeFileSync(file, content);
  // The time is in seconds, so 1.5 becomes 1500 ms. Setting it lets a file get new content and
  // still look unchanged.
  utimesSync(file, mtime, mtime);
  // Size and time are read back from the disk, so that the entry holds what the file system really
  // kept.
  const { size, mtimeMs } = statSync(file);
  return { path: path.join('docs', name), size, mtimeMs };
}

test('a file is read again only when its size or time differ, over a restart too', async () => {
  const entry = write('a', 'a');
  const { store, service } = open();
  expect(await service.calculate(folder, entry)).toMatchObject({ ...entry, hash: MD5_OF_A });
  // Has to be awaited before the next store is opened, as that one can learn the hash from the
  // database alone.
  await store[Symbol.asyncDispose]();

  // Other content with the same size and time: the known hash is still given, and only the forced
  // run reads the file and replaces it.
  write('a', 'b');
  const again = open();
  expect(await again.service.calculate(folder, entry)).toMatchObject({ hash: MD5_OF_A });
  expect(await again.service.calculateForced(folder, entry)).toMatchObject({ hash: MD5_OF_B });
  expect(again.store.get(entry.path, entry.size, entry.mtimeMs)).toMatchObject({ hash: MD5_OF_B });
  // The time moves from 1500 to 1500.1 ms while the size stays 1, so a tenth of a millisecond is
  // enough for a miss.
  const touched = write('a', 'a', 1.5001);
  expect(again.store.lookup(touched.path, touched.size, touched.mtimeMs)).toMatchObject({
    reason: 'mtime_changed',
    previous: { mtimeMs: entry.mtimeMs },
  });
  await again.store[Symbol.asyncDispose]();
  // Under another algorithm version the path counts as new, not as changed.
  expect(open('2').store.lookup(entry.path, entry.size, entry.mtimeMs)).toMatchObject({ reason: 'new_path' });
});

test('files are found by their content, the latest one that is known', async () => {
  const [a, same, b] = [write('a', 'a'), write('same', 'a'), write('b', 'b')];
  const { store, service } = open();
  for (const entry of [a, same, b]) await service.calculate(folder, entry);
  await store[Symbol.asyncDispose]();

  const again = open();
  // Takes 'same' away from the content 'a' in a store that is not yet disposed of, so the search
  // has to heed what was calculated just now as well as what the database held.
  await again.service.calculate(folder, write('same', 'c', 2));
  // The paths come in the order of the hashes asked for, and a hash that nobody has is passed over
  // without a gap.
  expect(await again.store.findPaths([MD5_OF_B, 'f'.repeat(32), MD5_OF_A])).toEqual([b.path, a.path]);
  await again.store[Symbol.asyncDispose]();
});

test('hashes of earlier versions are taken over, until the file is replaced by one that looks the same', async () => {
  // A table without a column for the change time, already filled when the store opens it.
  db.exec(`CREATE TABLE hash_cache
      (path TEXT PRIMARY KEY, hash TEXT NOT NULL, size INTEGER NOT NULL, mtime_ms REAL NOT NULL) WITHOUT ROWID;
    CREATE TABLE hash_cache_metadata (key TEXT PRIMARY KEY, value TEXT NOT NULL);
    INSERT INTO hash_cache_metadata VALUES ('algorithm_version', '1')`);
  const entry = { ...write('a', 'a'), ctimeMs: 5 };
  // 'known' is no MD5, so getting it back proves that the file was not read.
  db.prepare('INSERT INTO hash_cache VALUES (?, ?, ?, ?)').run(
    entry.path,
    'known',
    entry.size,
    entry.mtimeMs,
  );
  const { store, service } = open();
  // The row has no change time to compare, so size and modification time decide, and 5 is taken as
  // the change time from here on.
  expect(await service.calculate(folder, entry)).toMatchObject({ hash: 'known' });
  await store[Symbol.asyncDispose]();
  const again = open();
  expect(await again.service.calculate(folder, entry)).toMatchObject({ hash: 'known' });
  // Size and modification time are still equal; the change time of 6 instead of 5 alone causes the
  // reading.
  expect(await again.service.calculate(folder, { ...entry, ctimeMs: 6 })).toMatchObject({ hash: MD5_OF_A });
  // Where reading a file changes its time, it is not read again for that.
  const { ctimeMs } = statSync(path.join(folder, entry.path));
  expect(again.store.lookup(entry.path, entry.size, entry.mtimeMs, ctimeMs)).toMatchObject({ status: 'hit' });
  // What has left the disk for the cloud has changed its time by that alone.
  expect(await again.service.calculate(folder, { ...entry, ctimeMs: 0 })).toMatchObject({ hash: MD5_OF_A });
  await again.store[Symbol.asyncDispose]();
});

test('a file that is gone fails and leaves no trace', async () => {
  const entry = write('a', 'a');
  // The entry was taken while the file existed, so the failure comes from the stat during hashing
  // and not from the helper.
  rmSync(path.join(folder, 'docs'), { recursive: true });
  const { store, service } = open();
  await expect(service.calculate(folder, entry)).rejects.toMatchObject({ code: ['Hash', 'Stat'] });
  expect(store.get(entry.path, entry.size, entry.mtimeMs)).toBeUndefined();
  expect(logged.map(({ event }) => event)).toContain('hash_stat_failed');
});

test('whoever gives up waits for no other file; a thread that ends fails its own', async () => {
  const { service } = open();
  write('endless', '');
  // Stretches the empty file to 8 GiB without writing any content, which keeps the only thread
  // occupied for the whole test.
  truncateSync(path.join(folder, 'docs/endless'), 2 ** 33);
  const { size, mtimeMs } = statSync(path.join(folder, 'docs/endless'));
  // The catch is attached at once, because the rejection comes only when the pool closes; until
  // then nobody awaits it.
  const hashing = service.calculate(folder, { path: 'docs/endless', size, mtimeMs }).catch((error) => error);
  const giveUp = new AbortController();
  const waiting = service.calculate(folder, write('a', 'a'), giveUp.signal);
  giveUp.abort(new Error('stopped'));
  await expect(waiting).rejects.toThrow('stopped');
  // The thread must have the file in hand before the pool closes, or the test would not show a
  // running job being ended.
  await vi.waitUntil(() => pool.getMetrics().activeJobs === 1);
  await pool.close();
  expect(await hashing).toMatchObject({ code: ['Hash', 'Native'] });
});

test('a broken cache costs hashes, not files', async () => {
  const entry = write('a', 'a');
  const { service, store } = open();
  // Dropped after the store was opened, so that opening succeeds and the later reads and writes
  // meet the missing table.
  db.exec('DROP TABLE hash_cache');
  expect(await service.calculate(folder, entry)).toMatchObject({ hash: MD5_OF_A });
  await store[Symbol.asyncDispose]();
  // There is no table to read from, so the store has to hold the hash itself, even after disposal.
  expect(store.get(entry.path, entry.size, entry.mtimeMs)).toMatchObject({ hash: MD5_OF_A });
});

test('tells of the machine and the files while there is something to hash', async () => {
  const { service } = open();
  const entry = write('a', 'a');
  await service.calculate(folder, entry);
  // Started together, so the count of files in hand doesn't fall to zero in between and all 25
  // form one batch. The file before them was awaited and is a batch of its own.
  await Promise.all(Array.from({ length: 25 }, () => service.calculateForced(folder, entry)));
  const payloadsOf = (event: string) =>
    logged.filter((record) => record.event === event).map(({ payload }) => payload);
  expect(payloadsOf('hash_system_profile')).toHaveLength(1);
  expect(payloadsOf('hash_batch_finished')).toMatchObject([
    { submitted: 1, completed: 1, bytes: 1 },
    { submitted: 25, longest: { length: 10 }, longestTruncated: true, failed: 0 },
  ]);
  expect(payloadsOf('hash_runtime_snapshot').at(-1)).toMatchObject({ reason: 'idle', inFlight: 0 });
});
