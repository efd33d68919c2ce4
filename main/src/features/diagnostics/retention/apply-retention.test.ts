import { existsSync, mkdirSync, truncateSync, utimesSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { diagnosticsPlaces } from '../places.ts';
import { createTempDirectory } from '../testing/temp-directory.ts';
import { applyRetention } from './apply-retention.ts';
import { cleanupOldFiles } from './old-files.ts';
import { removeStrayArtifacts } from './stray-artifacts.ts';

const now = Date.now();
const HOUR_MS = 60 * 60 * 1000;

function createFile(path: string, { bytes = 0, ageHours = 0 } = {}): string {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, '');
  truncateSync(path, bytes);
  setAge(path, ageHours);
  return path;
}

function createBundle(path: string, { ageHours, files }: { ageHours: number; files: string[] }): string {
  for (const file of files) createFile(join(path, file));
  createFile(join(path, 'events.gz'), { bytes: 100 });
  setAge(path, ageHours);
  return path;
}

function setAge(path: string, ageHours: number): void {
  const time = (now - ageHours * HOUR_MS) / 1000;
  utimesSync(path, time, time);
}

test('deletes daily bundles after one week and others after two', async () => {
  const places = diagnosticsPlaces(createTempDirectory());
  const files = ['manifest.json'];
  for (const kind of ['daily', 'manual', 'failed']) {
    createBundle(join(places.exportRoot, kind, `${kind}-8`), { ageHours: 8 * 24, files });
    createBundle(join(places.exportRoot, kind, `${kind}-15`), { ageHours: 15 * 24, files });
  }
  const { removedPaths } = await applyRetention({ ...places, now, protectedPaths: [] });
  expect(removedPaths.map((path) => basename(path)).sort()).toEqual([
    'daily-15',
    'daily-8',
    'failed-15',
    'manual-15',
  ]);
});

test('deletes the least important files first, and not more than needed', async () => {
  const places = diagnosticsPlaces(createTempDirectory());
  const { exportRoot, dbDir } = places;
  const uploaded = ['manifest.json', '.uploaded'];
  createBundle(join(exportRoot, 'daily', 'waiting'), { ageHours: 50, files: ['manifest.json'] });
  createBundle(join(exportRoot, 'manual', 'uploaded-old'), { ageHours: 3, files: uploaded });
  createBundle(join(exportRoot, 'daily', 'uploaded-new'), { ageHours: 2, files: uploaded });
  createBundle(join(exportRoot, 'daily', 'partial'), { ageHours: 4, files: [] });
  createBundle(join(exportRoot, 'failed', 'failed'), { ageHours: 5, files: ['manifest.json'] });
  const openDb = createFile(join(dbDir, 'diagnostic-2025-03-07.db'), { bytes: 100 });
  createFile(join(dbDir, 'diagnostic-2025-03-06.db'), { bytes: 60 });
  createFile(join(dbDir, 'diagnostic-2025-03-06.db-wal'), { bytes: 40 });

  const removedUnder = async (softCapBytes: number) => {
    const result = await applyRetention({ ...places, now, protectedPaths: [openDb], softCapBytes });
    return { ...result, removedPaths: result.removedPaths.map((path) => basename(path)) };
  };
  expect(await removedUnder(650)).toMatchObject({ removedPaths: ['uploaded-old'], retainedBytes: 600 });
  expect(await removedUnder(250)).toMatchObject({
    removedPaths: [
      'uploaded-new',
      'failed',
      'partial',
      'diagnostic-2025-03-06.db',
      'diagnostic-2025-03-06.db-wal',
    ],
    retainedBytes: 200,
    degraded: false,
  });
  expect(await removedUnder(50)).toMatchObject({
    removedPaths: ['waiting'],
    retainedBytes: 100,
    protectedBytes: 100,
    degraded: true,
  });
});

test('deletes stray files, but none that belong to a store or are in use', async () => {
  const { dbDir, exportRoot } = diagnosticsPlaces(createTempDirectory());
  const strays = [
    createFile(join(dbDir, 'diagnostic-2025-03-01.db-wal')),
    createFile(join(dbDir, 'diagnostic-2025-03-01.db.done')),
    createBundle(join(exportRoot, 'daily', 'partial'), { ageHours: 1, files: [] }),
  ];
  const others = [
    createFile(join(dbDir, 'diagnostic-2025-03-07.db')),
    createFile(join(dbDir, 'diagnostic-2025-03-07.db-wal')),
    createFile(join(dbDir, 'diagnostic-2025-03-02.db.exporting')),
    createBundle(join(exportRoot, 'manual', 'being-written'), { ageHours: 0, files: [] }),
  ];
  const protectedPaths = [join(dbDir, 'diagnostic-2025-03-02.db.exporting')];
  expect(await removeStrayArtifacts({ dbDir, exportRoot, protectedPaths, now })).toEqual({
    removed: 3,
    failed: 0,
  });
  expect(strays.filter((path) => existsSync(path))).toEqual([]);
  expect(others.filter((path) => !existsSync(path))).toEqual([]);
});

test('deletes old files of a kind; a missing directory is ignored', async () => {
  const directory = createTempDirectory();
  const old = createFile(join(directory, 'a.png'), { ageHours: 1.1 });
  const young = createFile(join(directory, 'b.png'), { ageHours: 0.9 });
  const other = createFile(join(directory, 'c.txt'), { ageHours: 9 });
  const options = { maxAgeMs: HOUR_MS, now, match: (name: string) => name.endsWith('.png') };
  expect(await cleanupOldFiles(directory, options)).toBe(1);
  expect([old, young, other].map((path) => existsSync(path))).toEqual([false, true, true]);
  expect(await cleanupOldFiles(join(directory, 'missing'), options)).toBe(0);
});
