import { existsSync, mkdirSync, readdirSync, truncateSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { expect, test } from 'vitest';
import { createTempDirectory } from '../testing/temp-directory.ts';
import { dailyDbPath, listClosedDailyDbs, moveOversizedDbAside } from './store-files.ts';

const MIB = 1024 * 1024;

function createStore({ storeMib, journalMib }: { storeMib: number; journalMib: number }) {
  const directory = createTempDirectory();
  const path = dailyDbPath(directory, '2025-03-07');
  for (const [file, size] of [
    [path, storeMib],
    [`${path}-wal`, journalMib],
  ] as const) {
    writeFileSync(file, '');
    truncateSync(file, size * MIB);
  }
  return { directory, path };
}

test('the size of a store includes its journal', () => {
  const { directory, path } = createStore({ storeMib: 60, journalMib: 45 });
  expect(moveOversizedDbAside(path, 17, { onlyIfOversized: true })).toEqual({
    oversized: true,
    moved: true,
    fileBytes: 105 * MIB,
    targetPath: join(directory, 'diagnostic-2025-03-07.17.db'),
  });
  expect(readdirSync(directory).sort()).toEqual([
    'diagnostic-2025-03-07.17.db',
    'diagnostic-2025-03-07.17.db-wal',
  ]);
});

test('a store of normal size is renamed only on request', () => {
  const { path } = createStore({ storeMib: 90, journalMib: 0 });
  expect(moveOversizedDbAside(path, 17, { onlyIfOversized: true })).toMatchObject({
    oversized: false,
    moved: false,
  });
  expect(moveOversizedDbAside(path, 17)).toMatchObject({ oversized: false, moved: true });
});

test('renaming twice in a millisecond does not overwrite a store', () => {
  const { directory, path } = createStore({ storeMib: 1, journalMib: 0 });
  moveOversizedDbAside(path, 17);
  writeFileSync(path, 'second');
  moveOversizedDbAside(path, 17);
  expect(readdirSync(directory).filter((name) => name.endsWith('.db'))).toHaveLength(2);
});

test('renaming is undone if one file fails', () => {
  const { directory, path } = createStore({ storeMib: 1, journalMib: 1 });
  writeFileSync(`${path}-shm`, '');
  // A directory with content cannot be replaced by a file.
  mkdirSync(join(directory, 'diagnostic-2025-03-07.17.db-shm', 'x'), { recursive: true });
  expect(moveOversizedDbAside(path, 17)).toMatchObject({ moved: false });
  expect([path, `${path}-wal`, `${path}-shm`].map((file) => existsSync(file))).toEqual([true, true, true]);
});

test('closed stores are those of past days and renamed ones', () => {
  const directory = createTempDirectory();
  const names = [
    'diagnostic-2025-03-08.db',
    'diagnostic-2025-03-07.db',
    'diagnostic-2025-03-07.1741300000000.db',
    'diagnostic-2025-03-06.db',
    'diagnostic-2025-02-30.db',
    'diagnostic-2025-13-01.db',
    'diagnostic-today.db',
    'diagnostic-2025-03-05.db-wal',
  ];
  for (const name of names) writeFileSync(join(directory, name), '');
  const closed = listClosedDailyDbs(directory, '2025-03-07');
  expect(closed.map(({ localDate, dbPath }) => [localDate, basename(dbPath)])).toEqual([
    ['2025-03-06', 'diagnostic-2025-03-06.db'],
    ['2025-03-07', 'diagnostic-2025-03-07.1741300000000.db'],
  ]);
});
