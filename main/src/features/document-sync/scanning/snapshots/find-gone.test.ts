/*
 * Checks which hashes findGoneHashes reports as gone, using a stub store that derives a hash from
 * the path. The second test compares the processor time for many files with equal stamps to that
 * for files with different ones.
 */
import { expect, test } from 'vitest';
import type { FolderScanEntry } from '../contract.ts';
import type { HashStore } from '../hash/store.ts';
import { findGoneHashes } from './find-gone.ts';

/**
 * Size is the same for all, so only mtimeMs can tell two files apart as candidates for a move.
 */
const file = (path: string, mtimeMs = 1): FolderScanEntry => ({ path, size: 5, mtimeMs, ctimeMs: 1 });

/** Knows the content of each file whose path has no "new" in it. */
const hashStore = {
  get: (path: string) => (path.includes('new') ? undefined : { hash: `content of ${path}` }),
} as unknown as HashStore;

const findGone = (removed: FolderScanEntry[], entries: FolderScanEntry[]) =>
  findGoneHashes(
    removed.map((entry) => ({ type: 'removed', entry })),
    entries,
    hashStore,
  );

test('what may have been moved counts as gone only once that is read', async () => {
  const removed = [file('a', 1), file('b', 2)];
  // "new a" is unread and matches "a" in size and time, so it may be the moved file and "a" is
  // held back. "b" has another time and is gone.
  expect(await findGone(removed, [file('new a', 1)])).toEqual(['content of b']);
  // "c" matches "a" as well, but its content is known to differ, so it holds nothing back.
  expect(await findGone(removed, [file('c', 1)])).toEqual(['content of a', 'content of b']);
});

test('many files that are equally large and old take no longer than others', async () => {
  const timeFor = async (mtimeOf: (i: number) => number) => {
    // Comparing each unread file with each removed one would take 30,000 times 30,000 steps when
    // all stamps are equal.
    const many = (name: string) => Array.from({ length: 30_000 }, (_, i) => file(`${name} ${i}`, mtimeOf(i)));
    const [removed, added] = [many('old'), many('new')];
    const { user } = process.cpuUsage();
    expect(await findGone(removed, added)).toEqual([]);
    return process.cpuUsage({ user, system: 0 }).user;
  };
  // Processor time is in microseconds. The floor of 10 ms keeps a very quick first run from making
  // the bound too tight.
  const usual = Math.max(await timeFor((i) => i), 10_000);
  expect(await timeFor(() => 1)).toBeLessThan(10 * usual);
});
