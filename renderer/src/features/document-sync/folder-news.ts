/*
 * Applies messages about file trees, hashes, job stages, failures, scope and service reach to the
 * page store, after dropping those whose project path is not the open one. A tree takes two
 * awaited steps, sorting its entries and building nested nodes, and its outcome is discarded if
 * the token read before them was replaced by a reset or a change of scope. The hash keeper gets
 * paths from trees, and hashes, postponed paths and failures from the other messages, in whatever
 * order they come. It is then asked to settle, which ends the syncing state and may report the
 * contents to the service.
 */
import {
  fileTreeAtom,
  hashClearRequestAtom,
  invalidFilesAtom,
  isLocalSyncingAtom,
  isServiceAwayAtom,
  jobFailuresAtom,
  lastSyncedAtAtom,
  localJobProgressAtom,
  syncablePathsAtom,
  totalFileCountAtom,
  validFileCountAtom,
} from '#renderer/features/project/documents.ts';
import { projectPathAtom } from '#renderer/features/project/project.ts';
import { queryClient } from '#renderer/shared/account/query-client.tsx';
import { userApi } from '#renderer/shared/account/user-api.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { TimeSlices } from '#shared/async/time-slices.ts';
import { bytesOfHashes, bytesOfProgress, bytesOfTree } from '#shared/documents/payload-sizes.ts';
import type {
  FileTreeEntry,
  FileTreeUpdate,
  HashUpdate,
  JobFailuresUpdate,
  JobProgressUpdate,
  ScopeUpdate,
  ServiceReachUpdate,
} from '#shared/ipc/namespaces/doc-sync.ts';
import { ActiveHashes } from './hashes/active-hashes.ts';
import { setFileTreeLoadStatus } from './load-status.ts';
import { Scope, syncScopeGroupDocumentCount } from './scope.ts';
import { sortEntries } from './sort-entries.ts';
import { countBy, logSync, startWatch } from './sync-log.ts';
import { buildFileTreeFromEntries } from './tree/build.ts';

/** Applies what the main process tells of the open folder to the values of the page. */
export class FolderNews {
  readonly #hashes = new ActiveHashes();
  /**
   * The callback lets a scope that drops the tree also void one that is still being built for the
   * former scope.
   */
  readonly #scope = new Scope(() => this.#dropTree());
  /** Replaced when another tree is awaited, which discards the results of the former one. */
  #awaited = {};

  /**
   * Unlike reset, this also clears the failures and the away flag. The reset comes first, so a
   * pending clear request meets an empty set of hashes and is used up before it can strike those
   * of the next folder.
   */
  changeProject(): void {
    this.reset();
    pageStore.set(jobFailuresAtom, new Map());
    pageStore.set(isServiceAwayAtom, false);
    this.forgetHashes();
    this.changeScope();
  }

  changeScope(): void {
    this.#scope.update();
  }

  onScopeChange({ projectPath, scope }: ScopeUpdate): void {
    if (projectPath === pageStore.get(projectPathAtom)) this.#scope.follow(scope);
  }

  /**
   * Setting the atom back to null marks the request as served and lets the same one be made again.
   * The null check ends the round that this write may set off in a subscriber.
   */
  forgetHashes(): void {
    const request = pageStore.get(hashClearRequestAtom);
    if (request === null) return;
    this.#hashes.forget(request);
    pageStore.set(hashClearRequestAtom, null);
  }

  reset(): void {
    this.#dropTree();
    this.#hashes.reset();
    this.#scope.reset();
    pageStore.set(localJobProgressAtom, new Map());
  }

  async onFileTreeUpdate(update: FileTreeUpdate): Promise<void> {
    const { unsupportedPaths, reconcileBlocked, retainedHashes } = update;
    // Unsupported paths join as files with an error key, so they show up in the tree and count as
    // invalid, but no hash is awaited for them.
    const entries = [...update.entries, ...unsupportedPaths.map(toUnsupportedEntry)];
    const entryCount = entries.length;
    const folderCount = entries.filter(({ isFolder }) => isFolder).length;
    // Logs before the result is acted on, so messages of another folder leave a line too, with
    // `ignored` set.
    const isOwn = isOfOpenFolder('file_tree_update_received', update, {
      entryCount,
      fileCount: entryCount - folderCount,
      folderCount,
      invalidEntryCount: entries.filter(({ errorKey }) => errorKey).length,
      approxPayloadBytes: bytesOfTree(entries),
    });
    if (!isOwn) return;

    const whole = startWatch();
    const step = startWatch();
    // Has to be read before the first await. Dropping the tree puts a new object in its place, and
    // two object literals are never identical, so the comparison below then fails.
    const awaited = this.#awaited;
    const { fileCount, syncable, deferred, invalid } = await sortEntries(entries);
    const classifyMs = step();
    const tree = await buildFileTreeFromEntries(entries);
    const buildTreeMs = step();
    if (awaited !== this.#awaited) return;

    // The tree is set last, so that its subscribers find the other values up to date.
    this.#hashes.follow({ all: syncable, deferred }, retainedHashes, reconcileBlocked);
    pageStore.set(syncablePathsAtom, syncable);
    pageStore.set(totalFileCountAtom, fileCount);
    pageStore.set(validFileCountAtom, syncable.size);
    pageStore.set(fileTreeAtom, tree);
    setFileTreeLoadStatus('ready', { reason: 'file_tree_update_applied', expectedFileTree: true });
    // A path that left the tree may get no removal message, so its stage is dropped here. With a
    // stage for a.pdf and a new tree of b.pdf alone, the map ends up empty.
    pageStore.set(
      localJobProgressAtom,
      (progress) => new Map([...progress].filter(([path]) => syncable.has(path))),
    );
    // Not awaited, so bringing the group's count up to date holds up neither the tree nor the
    // hashes.
    void syncScopeGroupDocumentCount(syncable.size);
    pageStore.set(invalidFilesAtom, invalid.length > 0 ? invalid : null);
    // Has to come before settle, which sets it back to false in the same synchronous run when no
    // hash is outstanding, as for a tree without syncable files.
    pageStore.set(isLocalSyncingAtom, true);
    pageStore.set(lastSyncedAtAtom, Date.now());
    const storeSetMs = step();

    const { syncablePathCount, resolvedHashCount: knownHashCount, missingHashCount } = this.#hashes.counts;
    logSync('renderer-sync', 'local_sync_started', {
      totalFileCount: fileCount,
      syncablePathCount,
      invalidFileCount: invalid.length,
      knownHashCount,
      missingHashCount,
    });
    this.#hashes.logProgress();
    await this.#hashes.settle();
    logSync('renderer-sync', 'file_tree_update_apply_finished', {
      traceId: update.meta.traceId,
      entryCount,
      fileCount,
      validFileCount: syncable.size,
      invalidFileCount: invalid.length,
      classifyMs,
      buildTreeMs,
      storeSetMs,
      syncCheckMs: step(),
      totalMs: whole(),
    });
  }

  /**
   * Hashes may arrive while their tree is still being built. They are kept all the same: without
   * paths settle returns at once, and the tree finds them known when it is applied.
   */
  async onHashUpdate(update: HashUpdate): Promise<void> {
    const entries = await entriesOf(update.updates);
    const updateCount = entries.length;
    const approxPayloadBytes = bytesOfHashes(entries);
    // Checked after the await above, so that a change of project during the conversion is noticed
    // as well.
    if (!isOfOpenFolder('hash_update_received', update, { updateCount, approxPayloadBytes })) return;
    const whole = startWatch();
    const step = startWatch();
    const changedCount = this.#hashes.take(entries);
    const mergeMs = step();
    await this.#hashes.settle();
    const { syncablePathCount, missingHashCount } = this.#hashes.counts;
    logSync('renderer-sync', 'hash_update_apply_finished', {
      traceId: update.meta.traceId,
      updateCount,
      changedCount,
      accumulatedHashCount: this.#hashes.size,
      syncablePathCount,
      missingHashCount,
      mergeMs,
      syncCheckMs: step(),
      totalMs: whole(),
    });
  }

  async onJobProgress(update: JobProgressUpdate): Promise<void> {
    const updates = await entriesOf(update.updates);
    const counts = { updateCount: updates.length, removalCount: update.removals.length };
    const isOwn = isOfOpenFolder('job_progress_received', update, {
      ...counts,
      stageCounts: countBy(updates, ([, stage]) => stage),
      approxPayloadBytes: bytesOfProgress(updates, update.removals),
    });
    if (!isOwn) return;
    const whole = startWatch();
    const progress = new Map(pageStore.get(localJobProgressAtom));
    // Removals go first, so a path named in both keeps its stage: 'hashing' and a removal for
    // a.pdf in one message leave a.pdf at 'hashing'.
    for (const path of update.removals) progress.delete(path);
    for (const [path, stage] of updates) progress.set(path, stage);
    pageStore.set(localJobProgressAtom, progress);
    // Such a file may never come to rest, so the report stops waiting for it. Postponing settles
    // by itself, but only if one of these paths lacks a hash and was not postponed before.
    await this.#hashes.postpone(updates.flatMap(([path, stage]) => (stage === 'retrying' ? [path] : [])));
    logSync('renderer-sync', 'job_progress_apply_finished', {
      traceId: update.meta.traceId,
      ...counts,
      activeProgressCount: progress.size,
      totalMs: whole(),
    });
  }

  async applyJobFailures({ projectPath, failures, clearedPaths = [] }: JobFailuresUpdate): Promise<void> {
    if (projectPath !== pageStore.get(projectPathAtom)) return;
    const known = new Map(pageStore.get(jobFailuresAtom));
    for (const path of clearedPaths) known.delete(path);
    for (const [path, failure] of Object.entries(failures)) known.set(path, failure);
    pageStore.set(jobFailuresAtom, known);
    // A failure can end the wait for a hash or take a known hash out of the report, so both have
    // to be worked out again.
    await this.#hashes.settle();
  }

  /** Reports the hashes that were held back while the folder was out of reach. */
  async tellContents(): Promise<void> {
    await this.#hashes.settle();
  }

  onServiceReach({ projectPath, isAway }: ServiceReachUpdate): void {
    // A repeated state ends here, so the account is asked for again only when the reach has
    // changed.
    if (projectPath !== pageStore.get(projectPathAtom) || isAway === pageStore.get(isServiceAwayAtom)) return;
    pageStore.set(isServiceAwayAtom, isAway);
    // Where the page shows who is signed in, it also says what is wrong.
    void queryClient.invalidateQueries({ queryKey: userApi.QUERY_KEY });
  }

  /**
   * Known hashes stay, so files that the next tree shares with this one count as resolved from the
   * start.
   */
  #dropTree(): void {
    this.#awaited = {};
    this.#hashes.dropPaths();
  }
}

function toUnsupportedEntry(path: string): FileTreeEntry {
  return { path, isFolder: false, errorKey: 'UnsupportedExtension' };
}

/** As `Object.entries`, which takes its time for the files of a large folder. */
async function entriesOf<Value>(record: Record<string, Value>): Promise<[path: string, Value][]> {
  // Other tasks can run between slices, so a caller must expect the project or the tree to have
  // changed when this returns.
  const slices = new TimeSlices();
  const entries: [string, Value][] = [];
  for (const path in record) {
    entries.push([path, record[path] as Value]);
    if (slices.isOver) await slices.next();
  }
  return entries;
}

/** A window that has changed its folder may still hear of the former one. */
function isOfOpenFolder(
  event: string,
  { projectPath, meta }: Pick<HashUpdate, 'projectPath' | 'meta'>,
  payload: object,
): boolean {
  const ignored = projectPath !== pageStore.get(projectPathAtom);
  // Both times come from the wall clock, which can be set back in between; a negative delay is
  // logged as 0.
  const mainToRendererMs = Math.max(0, Date.now() - meta.sentAt);
  logSync('renderer-sync', event, { traceId: meta.traceId, ...payload, mainToRendererMs, ignored });
  return !ignored;
}
