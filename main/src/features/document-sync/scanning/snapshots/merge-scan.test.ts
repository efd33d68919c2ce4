/*
 * Plays scans one after the other through mergeScanWithSnapshot, each fed with the snapshot of the
 * one before, to see what becomes of files in places that can't be read. Expectations cover the
 * lines shown in the tree, the hashes kept for unseen files and the paths that come back. The last
 * table fixes how paths turn into the keys on which all this matching rests.
 */
import { expect, test } from 'vitest';
import { toFileTreeEntry } from '../../pages/tree-entry.ts';
import type { FolderScanEntry } from '../contract.ts';
import { type MergedScan, mergeScanWithSnapshot } from './merge-scan.ts';
import { normalizePathKey } from './path-key.ts';

/**
 * Size 1 matters: with 0 the merge would mark the file as empty.
 */
const file = (path: string): FolderScanEntry => ({ path, size: 1, mtimeMs: 1 });
const unreadable = (path: string, kind?: 'directory'): FolderScanEntry => ({
  ...file(path),
  size: 0,
  ...(kind && { kind }),
  error: { code: 'FolderPermissionDenied' },
});
/**
 * A path with "new" in it stands for a file whose content was never read, so it has no hash.
 */
const hashStore = {
  get: (path: string) => (path.includes('new') ? undefined : { ...file(path), hash: `hash of ${path}` }),
};

function merge(entries: FolderScanEntry[], previous?: MergedScan, scopeKey = 'all', basePath = '/p') {
  // Only has an effect when the scope key differs from that of the previous snapshot.
  const isWanted = (path: string) => !path.includes('excluded');
  const scan = { basePath, entries, previous: previous?.snapshot, scopeKey, isWanted, hashStore };
  return mergeScanWithSnapshot(scan);
}
const pathsOf = (entries: readonly FolderScanEntry[]) => entries.map(({ path }) => path);

test('files of a folder that cannot be read stay, and are submitted again when it can', async () => {
  const before = await merge([
    file('a.pdf'),
    file('docs/b.pdf'),
    file('docs/sub/c.pdf'),
    file('docs2/d.pdf'),
  ]);
  // The error has an absolute path and still matches the relative files below it. "docs/seen.pdf"
  // was listed but is left out, as its folder failed, and "docs2/d.pdf" is dropped as deleted:
  // keys match by whole path parts, so "docs" doesn't cover it.
  const during = await merge([unreadable('/p/docs'), file('a.pdf'), file('docs/seen.pdf')], before);
  // The error gave no kind. "docs" counts as a folder because files carried over lie below it.
  expect(during.treeEntries.map(toFileTreeEntry)).toEqual([
    { path: 'a.pdf', isFolder: false },
    { path: 'docs/b.pdf', isFolder: false, deferred: true },
    { path: 'docs/sub/c.pdf', isFolder: false, deferred: true },
    { path: 'docs', isFolder: true, errorKey: 'FolderPermissionDenied', errorParams: {} },
  ]);
  expect(during).toMatchObject({
    reconcileBlocked: false,
    unreadablePaths: ['docs'],
    retainedHashes: { 'docs/b.pdf': 'hash of docs/b.pdf', 'docs/sub/c.pdf': 'hash of docs/sub/c.pdf' },
    snapshot: { deferredScopes: ['docs'] },
  });
  expect(pathsOf([...during.snapshot.entries.values()])).toEqual(['a.pdf', 'docs/b.pdf', 'docs/sub/c.pdf']);

  const after = await merge([file('a.pdf'), file('docs/b.pdf'), file('docs/sub/c.pdf')], during);
  // "a.pdf" is missing here because it was not below a deferred scope in the previous snapshot.
  expect([...after.resumedPaths]).toEqual(['docs/b.pdf', 'docs/sub/c.pdf']);
  expect(after.snapshot.deferredScopes).toEqual([]);
});

test('a single file that cannot be read keeps its line and shows why', async () => {
  const before = await merge([file('new.pdf'), file('a.pdf')]);
  // Here the failed path is the known file itself, so the error is put on its carried line and
  // gets no line of its own.
  const during = await merge([unreadable('new.pdf'), file('a.pdf')], before);
  expect(during.treeEntries.map(toFileTreeEntry)).toEqual([
    { path: 'a.pdf', isFolder: false },
    { path: 'new.pdf', isFolder: false, deferred: true, errorKey: 'FolderPermissionDenied', errorParams: {} },
  ]);
  // It had not been read before either, so the service has no document of it.
  expect(during).toMatchObject({ reconcileBlocked: false, retainedHashes: {} });
});

test('an unreadable project folder defers everything, and tells nothing when nothing is known of it', async () => {
  const before = await merge([file('a.pdf'), file('docs/b.pdf')]);
  const during = await merge([unreadable('/p', 'directory')], before);
  expect(during.entries.map(({ deferred }) => deferred)).toEqual([true, true]);
  expect(during.treeEntries.at(-1)).toMatchObject({ path: '', kind: 'directory' });
  const first = await merge([unreadable('/p', 'directory')]);
  // Blocking takes both an unreadable base folder and an empty list. The first case still has two
  // files from before, the second has none.
  expect([during.reconcileBlocked, first.reconcileBlocked]).toEqual([false, true]);
});

test('a folder that was never read keeps nobody from hearing what the others hold', async () => {
  const first = await merge([unreadable('docs', 'directory'), file('a.pdf')]);
  expect(pathsOf(first.treeEntries)).toEqual(['a.pdf', 'docs']);
  // The list of files would be incomplete but the failed key is "docs" and not the empty one, so
  // it doesn't block.
  expect(first.reconcileBlocked).toBe(false);
});

test('after a scan by other rules an unreadable folder keeps the files that are still wanted', async () => {
  const before = await merge([file('a.pdf'), file('docs/b.pdf'), file('docs/excluded.pdf')]);
  const entries = [unreadable('docs', 'directory'), file('a.pdf')];
  // The new scope key makes the merge ask isWanted about the known files, which drops
  // "docs/excluded.pdf". Under the same key it would have stayed.
  const changed = await merge(entries, before, 'other rules');
  expect(pathsOf(changed.treeEntries)).toEqual(['a.pdf', 'docs/b.pdf', 'docs']);
});

test('Windows paths compare without their letter case and are shown with it', async () => {
  const before = await merge([file('Docs\\Sub\\a.pdf')], undefined, 'all', 'C:\\Proj');
  const during = await merge([unreadable('c:\\proj\\docs\\Sub')], before, 'all', 'C:\\Proj');
  // The file keeps the spelling of the earlier scan and the folder that of the error, although
  // both matched through one lowercase key.
  expect(during.treeEntries).toMatchObject([
    { path: 'Docs\\Sub\\a.pdf', deferred: true },
    { path: 'docs\\Sub', kind: 'directory' },
  ]);
});

// A path outside the folder, or on another drive, gets the empty key, which stands for the whole
// folder. "..a" is an ordinary name that merely starts with dots. Windows keys are in lower case
// with forward slashes.
test.each([
  ['/p', '/p/a/../b/', 'b'],
  ['/p', '/p', ''],
  ['/p', '../q', ''],
  ['/p', '..a', '..a'],
  ['C:\\P', 'c:\\p\\A\\B', 'a/b'],
  ['C:\\P', 'D:\\x', ''],
])('in %s the key of %s is "%s"', (basePath, path, key) => {
  expect(normalizePathKey(basePath)(path)).toBe(key);
});
