/*
 * Checks sharing, expiry and eviction of the cache with a fake scanner that records each folder it
 * is asked for. Fake timers let the lifetime of a result pass at once, and `answer` is replaced
 * within a test to change what the next scan returns or throws.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { NativeScanResult } from '../listing/scan-directory.ts';
import { createScanSnapshotCache, type ScanSnapshotCache } from './scan-cache.ts';

const MINUTE = 60_000;
let cache: ScanSnapshotCache;
let answer: (folder: string) => NativeScanResult;
let scanned: string[];

beforeEach(() => {
  vi.useFakeTimers();
  scanned = [];
  answer = () => filesOf(1);
  cache = createScanSnapshotCache(async (basePath) => {
    scanned.push(basePath);
    return answer(basePath);
  });
});
afterEach(() => void vi.useRealTimers());

const scan = (basePath: string, reuse = false) =>
  cache.scan({ basePath, include: [], exclude: [], supportedExtensions: [], scopeFolders: [] }, reuse);
/**
 * The same path repeats because the cache looks only at the number of entries.
 */
const filesOf = (count: number): NativeScanResult => ({
  entries: Array.from({ length: count }, () => ({ path: 'a', size: 1, mtimeMs: 1 })),
  unsupportedPaths: [],
  errors: [],
});

test('whoever asks at the same time shares a scan; later ones share it only on request', async () => {
  const [first, second] = await Promise.all([scan('a'), scan('a', true)]);
  expect(second).toBe(first);
  expect(await scan('a', true)).toBe(first);
  expect(scanned).toEqual(['a']);
  expect(await scan('a')).not.toBe(first);

  // Exactly the lifetime of a result, so its timer fires and even a request for reuse has to scan.
  await vi.advanceTimersByTimeAsync(10 * MINUTE);
  await scan('a', true);
  expect(scanned).toEqual(['a', 'a', 'a']);
});

test('the oldest results make room', async () => {
  for (const folder of ['a', 'b', 'c']) await scan(folder);
  // Storing c has already dropped a. Now d makes three results, so b goes too; c and d remain with
  // 1 + 599,999 files, just within the limit.
  answer = () => filesOf(599_999);
  await scan('d');
  scanned = [];
  for (const folder of ['d', 'c', 'b']) await scan(folder, true);
  expect(scanned).toEqual(['b']);
});

test('what is incomplete or failed is not kept', async () => {
  // A result with errors is returned but not stored, so the next request for reuse reaches the
  // scanner, which then throws.
  answer = () => ({
    ...filesOf(0),
    errors: [{ path: 'x', code: 'FolderPermissionDenied', message: '' }],
  });
  await scan('a');
  answer = () => {
    throw new Error('no thread');
  };
  await expect(scan('a', true)).rejects.toThrow('no thread');
  answer = () => filesOf(1);
  expect((await scan('a', true)).entries).toHaveLength(1);
});
