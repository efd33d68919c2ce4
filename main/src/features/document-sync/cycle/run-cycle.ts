import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { DocumentSyncJobManager } from '../jobs/manager.ts';
import { createDocSyncDebugLogger } from '../log/debug-logger.ts';
import type { RendererBroadcaster } from '../pages/broadcaster.ts';
import type { DocumentFolder, FolderLook } from '../scanning/contract.ts';
import { CycleLog } from './cycle-log.ts';
import type { SyncCycleRequest } from './request.ts';

export type SyncCycleResult =
  | { kind: 'discarded' }
  | { kind: 'applied'; forceSubmitAll: boolean; changedCount: number; scanDurationMs: number };

/** The services of a project that a cycle works with. */
export interface SyncCycleDeps {
  folder: Pick<DocumentFolder, 'look'>;
  broadcaster: Pick<RendererBroadcaster, 'updateFileTree'>;
  jobManager: Pick<DocumentSyncJobManager, 'replaceEntries' | 'removeEntries' | 'enqueueEntries'>;
  /** Keeps contents that have gone out of answers: while new files are read, the pages don't report what is there. */
  withdraw(hashes: readonly string[]): void;
}

const debug = createDocSyncDebugLogger('sync-cycle');
/** Scans with so many files take long enough for the settings to change meanwhile. */
const LARGE_SCAN = 1000;

/** Scans a project's folder, updates the pages and queues the files that have changed. */
export async function runSyncCycle(
  deps: SyncCycleDeps,
  projectId: number,
  basePath: string,
  request: SyncCycleRequest,
): Promise<SyncCycleResult> {
  const log = new CycleLog(projectId, basePath, request);
  try {
    return await runPhases(deps, projectId, request, log);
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
  { folder, ...others }: SyncCycleDeps,
  projectId: number,
  request: SyncCycleRequest,
  log: CycleLog,
): Promise<SyncCycleResult> {
  const { forceSubmitAll, supportedExtensions, shouldDiscardScanResult } = request;
  const scope = scopeOf(projectId, request);

  const look = await log.time('scan', () => folder.look({ ...scope, supportedExtensions }));
  if (shouldDiscardScanResult()) {
    log.discarded(look.scannedCount);
    return { kind: 'discarded' };
  }

  const hasDifferences = Object.values(look.diff ?? {}).some((count) => count > 0);
  if (hasDifferences) debug('cycle', '변경 감지', look.diff);
  else if (look.diff) debug('cycle', '변경 없음');
  const queuedCount = look.isUnchanged && !forceSubmitAll ? 0 : await takeOver(look, others, request, log);
  if (queuedCount === undefined) return { kind: 'discarded' };

  const { scannedCount, validFileCount, invalidFileCount, diff, isWorthSaving } = look;
  const changedCount = forceSubmitAll ? validFileCount : look.changed.size;
  const removedCount = forceSubmitAll ? 0 : look.removed.size;
  log.finished({
    scannedCount,
    validFileCount,
    invalidFileCount,
    diff,
    changedCount,
    removedCount,
    queuedCount,
    savedSnapshot: isWorthSaving,
  });
  return {
    kind: 'applied',
    forceSubmitAll,
    changedCount: changedCount + removedCount,
    scanDurationMs: log.scanDurationMs,
  };
}

/** Answers how many files are on their way now, or nothing if the settings have changed meanwhile. */
async function takeOver(
  look: FolderLook,
  { broadcaster, jobManager, withdraw }: Omit<SyncCycleDeps, 'folder'>,
  { forceSubmitAll, forceHash, shouldDiscardScanResult }: SyncCycleRequest,
  log: CycleLog,
): Promise<number | undefined> {
  const { entries, treeEntries, unsupportedPaths, reconcileBlocked, retainedHashes } = look;
  await log.time('broadcastFileTree', () => {
    const options = { force: forceSubmitAll, unsupportedPaths, reconcileBlocked, retainedHashes };
    return broadcaster.updateFileTree(treeEntries, options);
  });
  await log.time('replaceEntries', () => jobManager.replaceEntries(entries));
  if (entries.length >= LARGE_SCAN && shouldDiscardScanResult()) return undefined;

  if (look.removed.size > 0 && !forceSubmitAll) {
    await log.time('removeEntries', () => jobManager.removeEntries(look.removed));
  }
  if (look.goneHashes.length > 0 && look.changed.size > 0) withdraw(look.goneHashes);
  const isDue = (path: string) => forceSubmitAll || look.changed.has(path);
  const queued = entries.filter((entry) => !entry.error && !entry.deferred && isDue(entry.path));
  if (queued.length > 0) {
    await log.time('enqueueEntries', () => jobManager.enqueueEntries(queued, { forceHash }));
  }
  await log.time('snapshotSave', () => look.keep());
  return queued.length;
}

function scopeOf(projectId: number, { filter, scopeGroup }: SyncCycleRequest) {
  const { isEnabled, activeGroupId, folders } = scopeGroup;
  if (isEnabled && activeGroupId !== null) {
    debug('cycle', '스코프 그룹 범위 수신', { projectId, activeGroupId, folders });
  }
  return { include: filter.include, exclude: filter.exclude, scopeFolders: isEnabled ? folders : [] };
}
