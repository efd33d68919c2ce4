import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { createDocSyncDebugLogger } from '../diagnostics/debug-logger.ts';
import type { HashStore } from '../hash/store.ts';
import type { DocumentSyncJobManager } from '../jobs/manager.ts';
import type { RendererBroadcaster } from '../pages/broadcaster.ts';
import type { FolderScanEntry } from '../scan/entry.ts';
import type { FolderScanner } from '../scan/scanner.ts';
import { countSnapshotDiff, diffSnapshots, type SnapshotDiffCounts } from '../snapshots/diff.ts';
import type { FolderSnapshot } from '../snapshots/snapshot.ts';
import type { SnapshotStore } from '../snapshots/store.ts';
import { CycleLog } from './cycle-log.ts';
import { type MergedScan, mergeScanWithSnapshot } from './merge-scan.ts';
import type { SyncCycleRequest } from './request.ts';

export type SyncCycleResult =
  | { kind: 'discarded' }
  | { kind: 'applied'; forceSubmitAll: boolean; changedCount: number; scanDurationMs: number };

/** The services of a project that a cycle works with. */
export interface SyncCycleDeps {
  scanner: Pick<FolderScanner, 'scan'>;
  hashStore: Pick<HashStore, 'get'>;
  snapshotStore: Pick<SnapshotStore, 'getLatest' | 'save'>;
  broadcaster: Pick<RendererBroadcaster, 'updateFileTree'>;
  jobManager: Pick<DocumentSyncJobManager, 'replaceEntries' | 'removeEntries' | 'enqueueEntries'>;
}

const debug = createDocSyncDebugLogger('sync-cycle');
/** From here on the settings may well have changed since the scan. */
const LARGE_SCAN = 1000;

/** Brings what is known of a project's folder in step with the folder, and submits what changed in it. */
export async function runSyncCycle(
  deps: SyncCycleDeps,
  projectId: number,
  basePath: string,
  request: SyncCycleRequest,
): Promise<SyncCycleResult> {
  const log = new CycleLog(projectId, basePath, request);
  try {
    return await runPhases(deps, projectId, basePath, request, log);
  } catch (cause) {
    request.signal?.throwIfAborted();
    const error = AppError.wrap({ code: 'SyncFlow', projectId }, cause);
    log.failed(error);
    throw error;
  }
}

/** Whether a folder takes long to look at without anything new to see. */
export function isSlowUnchangedScan(result: SyncCycleResult): boolean {
  return (
    result.kind === 'applied' &&
    !result.forceSubmitAll &&
    result.changedCount === 0 &&
    result.scanDurationMs >= diagnosticsRuntimeLimits.documentSyncSlowScanMs
  );
}

async function runPhases(
  { scanner, hashStore, snapshotStore, broadcaster, jobManager }: SyncCycleDeps,
  projectId: number,
  basePath: string,
  request: SyncCycleRequest,
  log: CycleLog,
): Promise<SyncCycleResult> {
  const { forceSubmitAll, forceHash, supportedExtensions, shouldDiscardScanResult } = request;
  const scope = scopeOf(projectId, request);

  const scanned = await log.time('scan', () => scanner.scan(basePath, { ...scope, supportedExtensions }));
  if (shouldDiscardScanResult()) {
    log.discarded(scanned.length);
    return { kind: 'discarded' };
  }

  const previous = await log.time('snapshotLoad', () => snapshotStore.getLatest(basePath));
  const scopeKey = JSON.stringify([projectId, scope, supportedExtensions]);
  const merged = await log.time('merge', () =>
    mergeScanWithSnapshot({ basePath, entries: scanned, previous, scopeKey, hashStore }),
  );
  if (shouldDiscardScanResult()) return { kind: 'discarded' };

  const { entries, treeEntries, snapshot, reconcileBlocked, retainedHashes } = merged;
  await log.time('broadcastFileTree', () => {
    const options = { force: forceSubmitAll, reconcileBlocked, retainedHashes };
    return broadcaster.updateFileTree(treeEntries, options);
  });
  await log.time('replaceEntries', () => jobManager.replaceEntries(entries));

  const changes = await log.time('snapshotDiff', () => findChanges(previous, merged, forceSubmitAll));
  if (entries.length >= LARGE_SCAN && shouldDiscardScanResult()) return { kind: 'discarded' };

  const { changed, removed, isWorthSaving } = changes;
  if (removed.size > 0) {
    await log.time('removeEntries', () => jobManager.removeEntries(removed));
  }
  const queued = entries.filter((entry) => !entry.error && !entry.deferred && changed.has(entry.path));
  if (queued.length > 0) {
    await log.time('enqueueEntries', () => jobManager.enqueueEntries(queued, { forceHash }));
  }
  if (isWorthSaving) await log.time('snapshotSave', () => snapshotStore.save(snapshot));

  const invalidCount = countErrors(entries);
  log.finished({
    scannedCount: scanned.length,
    validFileCount: entries.length - invalidCount,
    invalidFileCount: invalidCount + countErrors(scanned),
    diff: changes.diff,
    changedCount: changed.size,
    removedCount: removed.size,
    queuedCount: queued.length,
    savedSnapshot: isWorthSaving,
  });
  const changedCount = changed.size + removed.size;
  return { kind: 'applied', forceSubmitAll, changedCount, scanDurationMs: log.scanDurationMs };
}

function scopeOf(projectId: number, { filter, scopeGroup }: SyncCycleRequest) {
  const { isEnabled, activeGroupId, folders } = scopeGroup;
  if (isEnabled && activeGroupId !== null) {
    debug('cycle', '스코프 그룹 범위 수신', { projectId, activeGroupId, folders });
  }
  return { include: filter.include, exclude: filter.exclude, scopeFolders: isEnabled ? folders : [] };
}

interface FolderChanges {
  diff: SnapshotDiffCounts | null;
  /** Paths of the files to submit. */
  changed: { readonly size: number; has(path: string): boolean };
  removed: ReadonlySet<string>;
  isWorthSaving: boolean;
}

async function findChanges(
  previous: FolderSnapshot | undefined,
  { snapshot, resumedPaths }: MergedScan,
  forceSubmitAll: boolean,
): Promise<FolderChanges> {
  const everything = { changed: snapshot.entries, removed: new Set<string>() };
  if (!previous) return { ...everything, diff: null, isWorthSaving: true };

  const differences = await diffSnapshots(previous, snapshot);
  const diff = countSnapshotDiff(differences);
  if (differences.length > 0) debug('cycle', '변경 감지', diff);
  else debug('cycle', '변경 없음');
  const isWorthSaving = differences.length > 0 || !coversTheSame(previous, snapshot);
  if (forceSubmitAll) return { ...everything, diff, isWorthSaving };

  const changed = new Set(resumedPaths);
  const removed = new Set<string>();
  for (const { type, entry } of differences) (type === 'removed' ? removed : changed).add(entry.path);
  return { diff, changed, removed, isWorthSaving };
}

function coversTheSame(previous: FolderSnapshot, current: FolderSnapshot): boolean {
  const describe = ({ coverageComplete, scanScopeKey, deferredScopes = [] }: FolderSnapshot) =>
    JSON.stringify([coverageComplete, scanScopeKey, deferredScopes]);
  return describe(previous) === describe(current);
}

function countErrors(entries: readonly FolderScanEntry[]): number {
  return entries.reduce((count, entry) => (entry.error ? count + 1 : count), 0);
}
