/*
 * Runs FolderScanner on made-up listings, so what it returns or throws depends on no real folder.
 * The scan helper puts a stub with one fixed answer in place of the cache; the reuse test builds a
 * real cache around a listing whose answers count up. Some tests pass the entries on through
 * validateScanEntries or toFileTreeEntry, which ties the scanner's output to what the pages show.
 * Log records land in an array that starts empty for each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DiagnosticRecord } from '#shared/diagnostics/event.ts';
import { diagnosticsLogger } from '../../../../core/diagnostics/logger.ts';
import { toFileTreeEntry } from '../../pages/tree-entry.ts';
import type { ScanError } from '../listing/folder-listing.ts';
import type { NativeScanResult } from '../listing/scan-directory.ts';
import { createScanSnapshotCache } from './scan-cache.ts';
import { FolderScanner } from './scanner.ts';
import { validateScanEntries } from './validate.ts';

/**
 * Has to equal the default limit in validate.ts, since the size test checks the last accepted byte
 * count and the one after it.
 */
const MAX_SIZE = 300 * 1024 * 1024;
let logged: DiagnosticRecord[];

beforeEach(() => {
  logged = [];
  vi.spyOn(diagnosticsLogger, 'log').mockImplementation((record) => void logged.push(record));
});
afterEach(() => void vi.useRealTimers());

/**
 * The stub ignores the request and the reuse arguments, so neither options nor snapshots can be
 * tested through this helper.
 */
function scan(result: Partial<NativeScanResult>, basePath = '/project') {
  const empty = { entries: [], unsupportedPaths: [], errors: [] };
  const scanner = new FolderScanner({ scan: async () => ({ ...empty, ...result }) });
  return scanner.scan(basePath).then(({ entries }) => entries);
}
const errorAt = (path: string, code: string, more: Partial<ScanError> = {}) => ({
  path,
  code,
  message: '',
  ...more,
});

test('a folder that is gone and a broken rule end the scan, nothing else does', async () => {
  // Both spellings resolve to the base path itself. "sub" below does not, so its NotFound becomes
  // an entry.
  for (const path of ['/project', '.']) {
    await expect(scan({ errors: [errorAt(path, 'NotFound')] })).rejects.toMatchObject({
      code: ['FolderScan', 'BasePathNotFound'],
    });
  }
  await expect(scan({ errors: [errorAt('{a', 'GlobPatternInvalid')] })).rejects.toMatchObject({
    code: ['FolderScan', 'GlobPatternInvalid'],
  });
  expect(await scan({ errors: [errorAt('sub', 'NotFound')] })).toMatchObject([
    { error: { code: 'NotFound' } },
  ]);
});

test('an earlier scan serves only who asks for it', async () => {
  // The size tells which listing answered. The third is a spare: if the second call listed again,
  // the sizes would be 1, 2, 3.
  const answers = [1, 2, 3].map((size) => ({
    entries: [{ path: 'a', size, mtimeMs: 1 }],
    unsupportedPaths: [],
    errors: [],
  }));
  const cache = createScanSnapshotCache(async () => answers.shift() as NativeScanResult);
  // Each call makes a new scanner over the same cache, so an earlier scan can only come from the
  // cache.
  const sizeOf = async (reuseSnapshot?: boolean) =>
    (await new FolderScanner(cache).scan('/project', {}, { reuseSnapshot })).entries[0]?.size;
  expect([await sizeOf(), await sizeOf(true), await sizeOf()]).toEqual([1, 1, 2]);
});

test('a file takes the place of an error at its path', async () => {
  const file = { path: 'b.pdf', size: 1, mtimeMs: 2 };
  const errors = [errorAt('b.pdf', 'StatFailed'), errorAt('c', 'FolderPermissionDenied')];
  // "b.pdf" gets its slot in the map as an error and keeps it when the file overwrites the value,
  // so it stays ahead of "c", and "a.pdf" comes last.
  expect(
    (await scan({ entries: [{ ...file, path: 'a.pdf' }, file], errors })).map(({ path }) => path),
  ).toEqual(['b.pdf', 'c', 'a.pdf']);
});

// Without a kind, a POSIX path is a folder only if it ends in a slash, while under a Windows base
// it counts as a folder. A given kind overrides both, except for the base folder itself, which the
// last row spells in another letter case.
test.each([
  ['/project', errorAt('a.b/', 'PermissionDenied'), true],
  ['/project', errorAt('a.pdf', 'PermissionDenied'), false],
  ['C:\\Project', errorAt('a.pdf', 'PermissionDenied'), true],
  ['C:\\Project', errorAt('a.pdf', 'PermissionDenied', { kind: 'file' }), false],
  ['C:\\Project', errorAt('c:\\project', 'FolderPermissionDenied', { kind: 'file' }), true],
])('in %s the error %j is about a folder: %s', async (basePath, error, isFolder) => {
  expect((await scan({ errors: [error] }, basePath)).map(toFileTreeEntry)).toMatchObject([{ isFolder }]);
});

test('says what is wrong with a file in the words of the pages', async () => {
  const file = (size: number) => ({ path: `${size}.pdf`, size, mtimeMs: 1 });
  const unreadable = await scan({ errors: [errorAt('x.pdf', 'StatFailed', { systemCode: 'EIO' })] });
  // The unreadable entry has size 0 too, yet must keep StatFailed and not turn into EmptyFile.
  const entries = validateScanEntries([file(0), file(MAX_SIZE), file(MAX_SIZE + 1), ...unreadable]);
  expect(entries.map(toFileTreeEntry)).toEqual([
    { path: '0.pdf', isFolder: false, errorKey: 'EmptyFile', errorParams: {} },
    { path: `${MAX_SIZE}.pdf`, isFolder: false },
    {
      path: `${MAX_SIZE + 1}.pdf`,
      isFolder: false,
      errorKey: 'FileSizeLimitExceeded',
      errorParams: { SIZE_IN_MB: '300.00', MAX_SIZE_MB: '300' },
    },
    { path: 'x.pdf', isFolder: false, errorKey: 'StatFailed', errorParams: { code: 'EIO' } },
  ]);
});

test('tells of a scan that met errors, and of no other', async () => {
  // The sizes are 0, 1024 and 2048, which makes 3072 in total, one file below 1KB and two from
  // there up to 1MB.
  const entries = ['a/b.pdf', 'c.PDF', 'd.txt'].map((path, index) => ({
    path,
    size: index * 1024,
    mtimeMs: 1,
  }));
  await scan({ entries });
  expect(logged).toEqual([]);
  await scan({ entries, errors: [errorAt('e', 'FolderPermissionDenied')] });
  expect(logged.map(({ event }) => event)).toEqual([
    'folder_scan_finished',
    'folder_scan_file_errors_detected',
  ]);
  // The helper passes no options, so excludeCount is the length of the default exclude list and
  // changes with it. The error at "e" is not part of entryCount.
  expect(logged[0]?.payload).toMatchObject({
    entryCount: 3,
    excludeCount: 76,
    sizeBytesTotal: 3072,
    sizeBucketCounts: { '<1MB': 2, '<1KB': 1 },
    maxPathDepth: 2,
    extensionCounts: { pdf: 2, txt: 1 },
    errorCodeCounts: { FolderPermissionDenied: 1 },
    processMemorySampleCount: 2,
  });
});
