import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { createDocSyncDebugLogger } from '../../../core/diagnostics/document-sync/debug-logger.ts';
import type { DocumentFolder, FolderScanEntry } from '../../scanning/contract.ts';
import type { DocumentSyncJobManager } from '../jobs/manager.ts';
import type { RendererBroadcaster } from '../pages/broadcaster.ts';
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
  { folder, broadcaster, jobManager }: SyncCycleDeps,
  projectId: number,
  request: SyncCycleRequest,
  log: CycleLog,
): Promise<SyncCycleResult> {
  const { forceSubmitAll, forceHash, supportedExtensions, shouldDiscardScanResult } = request;
  const scope = scopeOf(projectId, request);

  const look = await log.time('scan', () => folder.look({ ...scope, supportedExtensions }));
  if (shouldDiscardScanResult()) {
    log.discarded(look.scannedCount);
    return { kind: 'discarded' };
  }

  const { entries, treeEntries, unsupportedPaths, reconcileBlocked, retainedHashes, diff } = look;
  await log.time('broadcastFileTree', () => {
    const options = { force: forceSubmitAll, unsupportedPaths, reconcileBlocked, retainedHashes };
    return broadcaster.updateFileTree(treeEntries, options);
  });
  await log.time('replaceEntries', () => jobManager.replaceEntries(entries));
  if (entries.length >= LARGE_SCAN && shouldDiscardScanResult()) return { kind: 'discarded' };

  if (diff && diff.added + diff.modified + diff.removed > 0) debug('cycle', '변경 감지', diff);
  else if (diff) debug('cycle', '변경 없음');
  const validCount = entries.length - countErrors(entries);
  const changedCount = forceSubmitAll ? validCount : look.changed.size;
  const removedCount = forceSubmitAll ? 0 : look.removed.size;
  if (removedCount > 0) await log.time('removeEntries', () => jobManager.removeEntries(look.removed));
  const isDue = (path: string) => forceSubmitAll || look.changed.has(path);
  const queued = entries.filter((entry) => !entry.error && !entry.deferred && isDue(entry.path));
  if (queued.length > 0) {
    await log.time('enqueueEntries', () => jobManager.enqueueEntries(queued, { forceHash }));
  }
  if (look.isWorthKeeping) await log.time('snapshotSave', () => look.keep());

  log.finished({
    scannedCount: look.scannedCount,
    validFileCount: validCount,
    invalidFileCount: entries.length - validCount + look.scanErrorCount,
    diff,
    changedCount,
    removedCount,
    queuedCount: queued.length,
    savedSnapshot: look.isWorthKeeping,
  });
  return {
    kind: 'applied',
    forceSubmitAll,
    changedCount: changedCount + removedCount,
    scanDurationMs: log.scanDurationMs,
  };
}

function scopeOf(projectId: number, { filter, scopeGroup }: SyncCycleRequest) {
  const { isEnabled, activeGroupId, folders } = scopeGroup;
  if (isEnabled && activeGroupId !== null) {
    debug('cycle', '스코프 그룹 범위 수신', { projectId, activeGroupId, folders });
  }
  return { include: filter.include, exclude: filter.exclude, scopeFolders: isEnabled ? folders : [] };
}

function countErrors(entries: readonly FolderScanEntry[]): number {
  return entries.reduce((count, entry) => (entry.error ? count + 1 : count), 0);
}
