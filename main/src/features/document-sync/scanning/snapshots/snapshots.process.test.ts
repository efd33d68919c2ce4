import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createTempDirectory } from '#main/features/diagnostics/testing/temp-directory.ts';
import type { FolderScanEntry } from '../contract.ts';
import { countSnapshotDiff, diffSnapshots } from './diff.ts';
import { buildSnapshot } from './snapshot.ts';
import { SnapshotStore } from './store.ts';

let db: DatabaseSync;
beforeEach(() => {
  db = new DatabaseSync(path.join(createTempDirectory(), 'sync.db'));
});
afterEach(() => db.close());

const file = (name: string, size = 1, mtimeMs = 1.25): FolderScanEntry => ({ path: name, size, mtimeMs });

test('tells what came, changed and went', async () => {
  const before = await buildSnapshot('/p', [file('same'), file('touched'), file('a/moved')]);
  const after = await buildSnapshot('/p', [
    file('same'),
    file('touched', 1, 1.5),
    file('b/moved'),
    { ...file('broken'), error: { code: 'EmptyFile' } },
    { ...file('unseen'), deferred: true },
  ]);
  const changes = await diffSnapshots(before, after);
  expect(changes.map(({ type, entry }) => [type, entry])).toEqual([
    ['modified', file('touched', 1, 1.5)],
    ['added', file('b/moved')],
    ['added', file('unseen')],
    ['removed', file('a/moved')],
  ]);
  expect(countSnapshotDiff(changes)).toEqual({ added: 2, modified: 1, removed: 1 });
});

test('a snapshot outlives the project', async () => {
  const files = Array.from({ length: 2500 }, (_, index) => file(`보고서 "${index}"`, index, index + 0.125));
  const built = { ...(await buildSnapshot('/p', files)), scanScopeKey: 'all', deferredScopes: ['docs'] };
  const store = new SnapshotStore(db);
  expect(await store.getLatest('/p')).toBeUndefined();
  await store.save(built);
  expect(await store.getLatest('/p')).toBe(built);
  expect(await new SnapshotStore(db).getLatest('/p')).toEqual(built);
  expect(await new SnapshotStore(db).getLatest('/other')).toBeUndefined();
});

test('reads a row from before scans were described, and an empty folder', async () => {
  db.exec(`CREATE TABLE snapshots (base_path TEXT PRIMARY KEY, entries TEXT NOT NULL, taken_at INTEGER NOT NULL);
    INSERT INTO snapshots VALUES ('/p', '[{"path":"a","size":1,"mtimeMs":1.25}]', 7)`);
  const store = new SnapshotStore(db);
  expect(await store.getLatest('/p')).toEqual({
    basePath: '/p',
    entries: new Map([['a', file('a')]]),
    takenAt: 7,
  });
  await store.save(await buildSnapshot('/p', []));
  expect((await new SnapshotStore(db).getLatest('/p'))?.entries.size).toBe(0);
});

test('a damaged or missing table is as good as none', async () => {
  const store = new SnapshotStore(db);
  db.exec(`INSERT INTO snapshots VALUES ('/p', '[{"path', 7, NULL)`);
  expect(await store.getLatest('/p')).toBeUndefined();
  db.exec('DROP TABLE snapshots');
  const snapshot = await buildSnapshot('/p', [file('a')]);
  await store.save(snapshot);
  expect(await store.getLatest('/p')).toBe(snapshot);
});
