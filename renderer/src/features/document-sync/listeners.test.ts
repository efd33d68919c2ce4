// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  fileTreeAtom,
  fileTreeLoadStatusAtom,
  hashClearRequestAtom,
  invalidFilesAtom,
  isLocalSyncingAtom,
  isServiceAwayAtom,
  jobFailuresAtom,
  localJobProgressAtom,
  md5ToDocumentAtom,
  md5ToPathsAtom,
  pathToMd5Atom,
  syncablePathsAtom,
} from '#renderer/features/project/documents.ts';
import { folderStateAtom, projectIdAtom, projectPathAtom } from '#renderer/features/project/project.ts';
import {
  activeScopeGroupIdAtom,
  isEmptyFolderAtom,
  scopeGroupListAtom,
  setScopeGroupModeEnabled,
} from '#renderer/features/project/scope-groups.ts';
import { queryClient } from '#renderer/shared/account/query-client.tsx';
import { userApi } from '#renderer/shared/account/user-api.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { publishTestBridge, type TestBridge } from '#renderer/shared/testing/test-bridge.ts';
import type { FileTreeEntry, FileTreeUpdate } from '#shared/ipc/namespaces/doc-sync.ts';
import type { ScopeGroupRecord } from '#shared/ipc/namespaces/scope-group.ts';
import { startDocSyncRendererSync } from './listeners.ts';
import { type ProcessingFigures, processingFiguresAtom } from './processing-figures.ts';

// Its separator parts the paths.
vi.hoisted(() => vi.stubGlobal('platform', 'linux'));

/**
 * Spread into the messages below, since one whose path differs from the open project's is ignored.
 * Tests of another folder override the path.
 */
const own = { projectPath: '/home/mina/docs', meta: { traceId: 't', sentAt: 0 } };
const file = (path: string, more: Partial<FileTreeEntry> = {}) => ({ path, isFolder: false, ...more });

let bridge: TestBridge;
/**
 * One inner list for each request to the service, in the order in which they went out.
 */
let reported: string[][];
let stop: () => void;

beforeEach(() => {
  bridge = publishTestBridge();
  // Work that takes long makes way for other tasks, which nothing does here, however busy the machine is.
  vi.spyOn(performance, 'now').mockReturnValue(0);
  reported = [];
  // Answers with success at once, so a set counts as taken and no retry timer outlives the test.
  vi.stubGlobal('fetch', async (_url: string, { body }: RequestInit) => {
    reported.push(JSON.parse(String(body)).md5_hashes);
    return Response.json({});
  });
  pageStore.set(pathToMd5Atom, null);
  pageStore.set(projectPathAtom, own.projectPath);
  pageStore.set(projectIdAtom, 7);
  stop = startDocSyncRendererSync();
});

// The page store is shared by the tests. The listeners stop first, so they no longer react when
// the scope mode and the project are put back.
afterEach(() => {
  stop();
  setScopeGroupModeEnabled(false);
  pageStore.set(projectIdAtom, null);
});

/**
 * The defaults describe a readable folder without unsupported files; `more` is spread last and can
 * replace any field, the project path included.
 */
function sendTree(entries: FileTreeEntry[], more: Partial<FileTreeUpdate> = {}) {
  const complete = { unsupportedPaths: [], reconcileBlocked: false, retainedHashes: {} };
  const update = { ...own, entries, ...complete, ...more };
  bridge.emit('docSync', 'updateFileTree', update);
}
const sendHashes = (updates: Record<string, string>) =>
  bridge.emit('docSync', 'hashUpdate', { ...own, updates });
const sendFailure = (path: string, errorKey = 'HashFatal') =>
  bridge.emit('docSync', 'jobFailures', { ...own, failures: { [path]: { errorKey } } });

const isSyncing = () => pageStore.get(isLocalSyncingAtom);
const treeNames = () => pageStore.get(fileTreeAtom)?.map(({ name }) => name);
/** Until everything that was sent is applied, and what follows from it is sent. */
const settled = () => new Promise((resolve) => setTimeout(resolve));

test('the service hears of the contents once every file has a hash, equal files included', async () => {
  sendTree([file('a.pdf'), file('b.pdf'), file('empty.pdf', { errorKey: 'EmptyFile' })]);
  sendHashes({ 'b.pdf': 'x2' });
  // One timer task is enough: with the clock held still no slice runs out, so the handlers go on
  // in promise callbacks, which run before it.
  await settled();
  expect([isSyncing(), reported]).toEqual([true, []]);
  sendHashes({ 'a.pdf': 'x2' });
  await settled();
  expect([isSyncing(), reported]).toEqual([false, [['x2', 'x2']]]);
  expect(window.torvan.docSync.requestDocumentRefresh).toHaveBeenCalledWith(7);
  // The paths stand in the order in which their hashes came, b.pdf first, not in that of the tree.
  expect(pageStore.get(md5ToPathsAtom)?.get('x2')).toEqual(['b.pdf', 'a.pdf']);
  expect(pageStore.get(invalidFilesAtom)).toMatchObject([{ filePath: 'empty.pdf' }]);

  const known = pageStore.get(pathToMd5Atom);
  // A hash that is already known publishes no new map, hence the check for the same object, and
  // the equal set is not sent twice.
  sendHashes({ 'a.pdf': 'x2' });
  await settled();
  expect(pageStore.get(pathToMd5Atom)).toBe(known);
  expect(reported).toHaveLength(1);
  // The hash of b.pdf is still known, but a report covers the paths of the tree, so x2 is left in
  // it once.
  sendTree([file('a.pdf')]);
  await settled();
  expect(reported.at(-1)).toEqual(['x2']);
});

test.each(['HashComputeError', 'HashFatal', 'Unknown'])(
  'a file that can not be read (%s) keeps nobody from hearing what else the folder holds',
  async (errorKey) => {
    sendTree([file('a.pdf'), file('locked.pdf')]);
    sendHashes({ 'a.pdf': 'x1' });
    // The failure gives up the wait for locked.pdf, so the set is complete with the hash of a.pdf
    // alone.
    sendFailure('locked.pdf', errorKey);
    await settled();
    expect([isSyncing(), reported]).toEqual([false, [['x1']]]);
    // Once the failure is cleared the file is waited for again, until its hash x3 completes the
    // set.
    bridge.emit('docSync', 'jobFailures', { ...own, failures: {}, clearedPaths: ['locked.pdf'] });
    sendHashes({ 'locked.pdf': 'x3' });
    await settled();
    expect(reported.at(-1)).toEqual(['x1', 'x3']);
  },
);

test('a file that is written all the time keeps deleted documents in no answer', async () => {
  sendTree([file('a.pdf'), file('log.txt')]);
  sendHashes({ 'a.pdf': 'x1' });
  await settled();
  // Nothing is reported yet, as log.txt has neither a hash nor a failure.
  expect(reported).toEqual([]);
  bridge.emit('docSync', 'jobProgress', { ...own, updates: { 'log.txt': 'retrying' }, removals: [] });
  await settled();
  expect([isSyncing(), reported]).toEqual([false, [['x1']]]);
  // The postponed log.txt stays postponed across trees, so the hash of b.pdf completes this one.
  // The hash of a.pdf drops out with its path.
  sendTree([file('b.pdf'), file('log.txt')]);
  sendHashes({ 'b.pdf': 'x2' });
  await settled();
  expect(reported.at(-1)).toEqual(['x2']);
});

test('a file that has changed is not answered from its former content while the new one is locked', async () => {
  sendTree([file('a.pdf'), file('prices.xlsx')]);
  sendHashes({ 'a.pdf': 'x1', 'prices.xlsx': 'former' });
  await settled();
  // The former hash is still known, but a failure of this kind keeps it out of the report. The
  // shorter list has another key and is therefore sent.
  sendFailure('prices.xlsx', 'HashComputeError');
  await settled();
  expect(reported).toEqual([['former', 'x1'], ['x1']]);
});

test('a changed file is told before all others are read, which may only have been moved', async () => {
  sendTree([file('prices.xlsx'), file('plans/a.pdf')]);
  sendHashes({ 'prices.xlsx': 'former', 'plans/a.pdf': 'x1' });
  await settled();
  sendTree([file('prices.xlsx'), file('moved/a.pdf')]);
  // This replaces a known hash, which marks the last report as outdated, while moved/a.pdf has no
  // hash yet. The x1 expected below is the one known for plans/a.pdf, a path of the former report.
  sendHashes({ 'prices.xlsx': 'present' });
  await settled();
  expect(reported.slice(1)).toEqual([['present', 'x1']]);
  // With no file left to wait for, the set is cut down to the paths of the tree, and x1 goes.
  sendTree([file('prices.xlsx')]);
  await settled();
  expect(reported.at(-1)).toEqual(['present']);
});

test('files out of reach count with the hashes that they had, and hide nothing of the others', async () => {
  // Three cases out of reach: one with a retained hash, one that had changed before and one never
  // hashed.
  const away = ['away/a.pdf', 'away/changed.pdf', 'away/new.pdf'].map((path) =>
    file(path, { deferred: true, errorKey: 'FolderPermissionDenied' }),
  );
  sendTree([file('b.pdf'), file('away/changed.pdf')]);
  sendHashes({ 'b.pdf': 'former', 'away/changed.pdf': 'outdated' });
  await settled();
  // The known hashes of deferred paths are thrown away and replaced by the retained ones. So
  // 'outdated' vanishes, x1 comes in, and the two paths without a hash are not waited for.
  sendTree([file('b.pdf'), ...away], { retainedHashes: { 'away/a.pdf': 'x1' } });
  sendHashes({ 'b.pdf': 'present' });
  await settled();
  expect([isSyncing(), reported.at(-1)]).toEqual([false, ['present', 'x1']]);
  // Being out of reach does not make a file invalid: it still belongs to the syncable paths.
  expect(pageStore.get(syncablePathsAtom)).toContain('away/new.pdf');
});

test('what a folder holds is not told while all of it is out of reach', async () => {
  // A blocked tree ends the syncing state like any other, but an empty set is not reported, which
  // would say that the folder has no files.
  sendTree([], { reconcileBlocked: true });
  await settled();
  // From here on it is the state of the folder, not the tree, that holds the report back. The set
  // itself is complete: a.pdf has a hash and b.pdf has failed.
  pageStore.set(folderStateAtom, 'missing');
  sendTree([file('a.pdf'), file('b.pdf')]);
  sendHashes({ 'a.pdf': 'x1' });
  sendFailure('b.pdf');
  await settled();
  expect([isSyncing(), reported]).toEqual([false, []]);
  // No message follows; the change of state alone has to bring out the report that was held back.
  pageStore.set(folderStateAtom, 'readable');
  await settled();
  expect(reported).toEqual([['x1']]);
});

test('files of other kinds are shown and counted, but keep nothing waiting', async () => {
  // The folder data is not sent as an entry of its own but comes from the path of the file in it.
  sendTree([], { unsupportedPaths: ['film.mp4', 'data/LICENSE'] });
  await settled();
  expect([treeNames(), pageStore.get(isEmptyFolderAtom), isSyncing()]).toEqual([
    ['data', 'film.mp4'],
    false,
    false,
  ]);
  // The figures are not ready at once, so the test waits for their first change after subscribing.
  const { promise, resolve } = Promise.withResolvers<ProcessingFigures | null>();
  pageStore.set(md5ToDocumentAtom, new Map());
  const stopReading = pageStore.sub(processingFiguresAtom, () =>
    resolve(pageStore.get(processingFiguresAtom)),
  );
  expect((await promise)?.stats).toMatchObject({ total: 0, invalid: 2 });
  stopReading();
});

test('forgotten hashes have to come again', async () => {
  sendTree([file('a.pdf'), file('b.pdf')]);
  sendHashes({ 'a.pdf': 'x1', 'b.pdf': 'x2' });
  await settled();
  // Served within the same call, which is why the atom is null again on the next line.
  pageStore.set(hashClearRequestAtom, 'all');
  expect(pageStore.get(hashClearRequestAtom)).toBeNull();
  sendHashes({ 'a.pdf': 'x1' });
  await settled();
  expect(pageStore.get(pathToMd5Atom)).toEqual(new Map([['a.pdf', 'x1']]));
  // The wait for b.pdf starts over, and forgetting everything also drops the paths of the last
  // report, so no partial set goes out.
  expect(reported).toHaveLength(1);
  sendHashes({ 'b.pdf': 'x2' });
  await settled();
  // The second set equals the first and is sent all the same, because forgetting the hashes made
  // the accepted one void.
  expect(reported).toHaveLength(2);
});

test('the page hears when the service is away, and asks anew who is signed in', async () => {
  const asked = vi.spyOn(queryClient, 'invalidateQueries');
  const isAway = () => pageStore.get(isServiceAwayAtom);
  bridge.emit('docSync', 'serviceReach', { projectPath: '/home/mina/other', isAway: true });
  expect(isAway()).toBe(false);
  bridge.emit('docSync', 'serviceReach', { ...own, isAway: true });
  // The repetition changes nothing, so the account is asked for once, as the single expected call
  // shows.
  bridge.emit('docSync', 'serviceReach', { ...own, isAway: true });
  expect([isAway(), asked.mock.calls]).toEqual([true, [[{ queryKey: userApi.QUERY_KEY }]]]);
  // Another project starts with the service taken to be within reach.
  pageStore.set(projectIdAtom, 8);
  expect(isAway()).toBe(false);
});

test('nothing of another folder gets in, not even a tree that was on its way', async () => {
  const other = { projectPath: '/home/mina/other' };
  sendTree([file('other.pdf')], other);
  sendTree([file('own.pdf')]);
  // Names a file that the open folder has too, so only the project path can tell that it is not
  // meant.
  bridge.emit('docSync', 'jobFailures', { ...other, failures: { 'own.pdf': { errorKey: 'HashFatal' } } });
  await settled();
  expect([treeNames(), pageStore.get(jobFailuresAtom).size]).toEqual([['own.pdf'], 0]);

  sendFailure('own.pdf');
  await settled();
  sendTree([file('late.pdf')]);
  // Now it is being built.
  await null;
  // The change of project replaces the token that the tree in the making holds, so late.pdf is
  // discarded, and it clears the failures as well.
  pageStore.set(projectIdAtom, 8);
  await settled();
  expect(treeNames()).toBeUndefined();
  expect(pageStore.get(jobFailuresAtom).size).toBe(0);
});

test('a file with news in both directions has the later stage', async () => {
  sendTree([file('a.pdf'), file('b.pdf')]);
  const updates = { 'a.pdf': 'hashing', 'b.pdf': 'pending' } as const;
  // a.pdf is both removed and updated in one message and keeps its stage; b.pdf is removed by the
  // next message.
  bridge.emit('docSync', 'jobProgress', { ...own, updates, removals: ['a.pdf'] });
  bridge.emit('docSync', 'jobProgress', { ...own, updates: {}, removals: ['b.pdf'] });
  await settled();
  expect(pageStore.get(localJobProgressAtom)).toEqual(new Map([['a.pdf', 'hashing']]));
  // a.pdf has left the tree, so its stage goes without a removal.
  sendTree([file('b.pdf')]);
  await settled();
  expect(pageStore.get(localJobProgressAtom).size).toBe(0);
});

test('what another window of the folder has chosen is taken over, and not told back', async () => {
  const selectedTargets = { folders: ['docs'] };
  pageStore.set(scopeGroupListAtom, [{ id: 3, projectId: 7, selectedTargets } as ScopeGroupRecord]);
  // Cleared, so that calls made while the listeners started are not counted.
  const pushed = vi.mocked(window.torvan.docSync.updateScopeGroupState).mockClear();
  const scope = { isEnabled: true, activeGroupId: 3, folders: ['docs'] };
  bridge.emit('docSync', 'scopeChanged', { projectPath: '/home/mina/other', scope });
  expect(pageStore.get(activeScopeGroupIdAtom)).toBeNull();
  bridge.emit('docSync', 'scopeChanged', { projectPath: own.projectPath, scope });
  expect(pageStore.get(activeScopeGroupIdAtom)).toBe(3);
  // Taking over a scope drops the tree, and the page waits for the one of the new scope.
  expect(pageStore.get(fileTreeLoadStatusAtom)).toBe('loading');
  expect(pushed).not.toHaveBeenCalled();

  // A choice made in this window is pushed; without an active group there are no folders to name.
  pageStore.set(activeScopeGroupIdAtom, null);
  expect(pushed.mock.calls).toEqual([[7, { isEnabled: true, activeGroupId: null, folders: [] }]]);
});

test('the main process hears of another scope once, and the page waits for its tree', async () => {
  const state = () => [pageStore.get(fileTreeLoadStatusAtom), treeNames()];
  const pushed = vi.mocked(window.torvan.docSync.updateScopeGroupState);
  sendTree([file('a.pdf')]);
  await settled();
  pushed.mockClear();

  setScopeGroupModeEnabled(true);
  // With the mode on but no group chosen no tree is awaited, so the status is 'idle' and the
  // former tree is gone.
  expect(state()).toEqual(['idle', undefined]);
  const selectedTargets = { folders: ['docs'] };
  const group = { id: 3, projectId: 7, selectedTargets, selectedDocumentCount: 1 } as ScopeGroupRecord;
  const save = vi.mocked(window.torvan.scopeGroup.updateGroup);
  pageStore.set(scopeGroupListAtom, [group]);
  pageStore.set(activeScopeGroupIdAtom, 3);
  expect(state()).toEqual(['loading', undefined]);
  // Two syncable files replace the stored count of 1, both in the list and in the saved group.
  sendTree([file('docs/a.pdf'), file('docs/b.pdf')]);
  await settled();
  expect(state()).toEqual(['ready', ['docs']]);
  expect(pageStore.get(scopeGroupListAtom)).toMatchObject([{ selectedDocumentCount: 2 }]);
  // The folders may have been changed in another window.
  expect(save.mock.calls).toEqual([[{ id: 3, projectId: 7, selectedDocumentCount: 2 }]]);
  // One push for the mode and one for the group: neither setting the list nor the new count adds
  // another.
  expect(pushed.mock.calls).toEqual([
    [7, { isEnabled: true, activeGroupId: null, folders: [] }],
    [7, { isEnabled: true, activeGroupId: 3, folders: ['docs'] }],
  ]);
});
