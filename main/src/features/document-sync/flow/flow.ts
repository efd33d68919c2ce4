import { isDeepStrictEqual } from 'node:util';
import { SYNC_SUPPORTED_EXTENSIONS } from '#shared/documents/types.ts';
import { AppError, codePartsOf } from '#shared/errors/app-error.ts';
import type { DocSyncBusyState, RefreshRequest, ScopeGroupState } from '#shared/ipc/namespaces/doc-sync.ts';
import { errorConsoleLogger } from '#shared/log/error-console-logger.ts';
import { pause } from '../../../core/async/pause.ts';
import { untilAborted } from '../../../core/async/until-aborted.ts';
import type { FileFilter, SyncCycleRequest } from '../cycle/request.ts';
import { isSlowUnchangedScan, type SyncCycleResult } from '../cycle/run-cycle.ts';
import type { DocumentSyncJobManager } from '../jobs/manager.ts';
import { createDocSyncDebugLogger } from '../log/debug-logger.ts';
import { docSyncLog } from '../log/doc-sync-log.ts';
import { mergeRequests, type PendingCycleRequest, toCycleRequest } from './pending-request.ts';
import { computePollingDelay } from './polling-delay.ts';

const log = docSyncLog('document-sync', 'sync-flow');
const scanLog = docSyncLog('scan', 'sync-flow');

const WHOLE_FOLDER: ScopeGroupState = { isEnabled: false, activeGroupId: null, folders: [] };

/** After these requests failed files are tried again at once. */
const SOURCES_BY_HAND = ['manual_button', 'window_opened'];

const debug = createDocSyncDebugLogger('sync-flow');

export interface DocSyncStartConfig {
  /** 0 turns polling off. */
  pollingIntervalMs: number;
  initialFileFilter: FileFilter;
  initialScopeGroupState?: ScopeGroupState;
}

export interface FlowNeeds {
  projectId: number;
  basePath: string;
  runCycle(request: SyncCycleRequest): Promise<SyncCycleResult>;
  jobManager: Pick<DocumentSyncJobManager, 'hasLocalWork' | 'forceFile' | 'retryFailed' | 'shutdown'>;
  /** The signal comes as soon as the folder has been scanned again. */
  reportMissingFolder(error: unknown, found: AbortSignal): void;
}

/**
 * The polling loop of a project: scans its folder at intervals, and at once on request or when a setting
 * changes.
 */
export class DocumentSyncFlow {
  readonly #needs: FlowNeeds;
  readonly #stopping = new AbortController();
  #loop: Promise<void> = Promise.resolve();
  #pollingIntervalMs: number;
  #filter: FileFilter;
  #scopeGroup: ScopeGroupState;

  #pending: PendingCycleRequest | undefined;
  /** The request of a cycle that failed or was discarded, to be repeated by the next one. */
  #unfinished: PendingCycleRequest | undefined;
  #isInitial = true;
  #isCycleRunning = false;
  /** Incremented when the filter or the scope changes, which makes a running scan obsolete. */
  #scanRevision = 0;
  #slowUnchangedScans = 0;
  /** Set while the folder is missing. */
  #missingFolder: AbortController | undefined;
  #rest = new AbortController();

  constructor(needs: FlowNeeds, config: DocSyncStartConfig) {
    this.#needs = needs;
    this.#pollingIntervalMs = config.pollingIntervalMs;
    this.#filter = config.initialFileFilter;
    this.#scopeGroup = config.initialScopeGroupState ?? WHOLE_FOLDER;
  }

  /** The first cycle begins at once. */
  start(): void {
    const { projectId, basePath } = this.#needs;
    this.#loop = this.#run();
    log.info('doc_sync_flow_started', {
      projectId,
      basePath,
      pollingIntervalMs: this.#pollingIntervalMs,
      hasInitialFileFilter: Object.values(this.#filter).some(({ length }) => length > 0),
      scopeGroupEnabled: this.#scopeGroup.isEnabled,
      scopeGroupId: this.#scopeGroup.activeGroupId,
    });
  }

  /** Resolves once nothing goes on any more. */
  async stop(): Promise<void> {
    this.#stopping.abort();
    this.#missingFolder?.abort();
    this.#wake();
    await this.#loop;
    this.#needs.jobManager.shutdown();
    const { projectId } = this.#needs;
    log.info('doc_sync_flow_stopped', { projectId });
  }

  getBusyState(): DocSyncBusyState {
    return { isScanning: this.#isCycleRunning, hasLocalJobs: this.#needs.jobManager.hasLocalWork };
  }

  async refresh(request: RefreshRequest = {}): Promise<void> {
    const mergedWithPending = this.#pending !== undefined;
    const asked = toCycleRequest(request);
    this.#request(mergeRequests(this.#pending, asked));
    log.info('doc_sync_refresh_requested', {
      projectId: this.#needs.projectId,
      ...this.#pending,
      mergedWithPending,
    });
    if (SOURCES_BY_HAND.includes(asked.source)) await this.#needs.jobManager.retryFailed();
  }

  /** Scans the folder again. Many files may ask for it at once; one scan serves them all. */
  rescan(): void {
    if (this.#pending || this.#missingFolder) return;
    void this.refresh({ source: 'folder_changed', mode: 'changed_only' });
  }

  /** Hashes every file again. */
  async forceRefresh(): Promise<void> {
    const asked = { forceSubmitAll: true, forceHash: true };
    this.#request({ ...asked, source: 'manual_force_refresh', allowScopeGroupWaitScan: true });
    log.info('doc_sync_force_refresh_requested', { projectId: this.#needs.projectId, ...asked });
    await this.#needs.jobManager.retryFailed();
  }

  /** Reads a file again, as it is now: the latest scan may have found it otherwise. */
  async forceRefreshFile(path: string): Promise<void> {
    await this.#needs.jobManager.forceFile(path);
    this.rescan();
  }

  updatePollingInterval(milliseconds: number): void {
    this.#pollingIntervalMs = milliseconds;
    this.#wake();
  }

  updateFileFilter(filter: FileFilter): void {
    if (isDeepStrictEqual(filter, this.#filter)) return;
    this.#filter = filter;
    this.#scanRevision++;
    this.#requestAll('filter_changed');
  }

  updateScopeGroupState(state: ScopeGroupState): void {
    if (isDeepStrictEqual(state, this.#scopeGroup)) return;
    this.#scopeGroup = state;
    this.#scanRevision++;
    if (isWaitingForGroup(state)) this.#wake();
    else this.#requestAll('scope_group_changed');
  }

  #requestAll(source: string): void {
    this.#request({ forceSubmitAll: true, forceHash: this.#pending?.forceHash ?? false, source });
  }

  #request(request: PendingCycleRequest | undefined): void {
    this.#pending = request;
    this.#wake();
  }

  #wake(): void {
    this.#rest.abort();
  }

  async #run(): Promise<void> {
    while (!this.#stopping.signal.aborted) {
      const result = await this.#takeTurn();
      if (this.#pending) continue;
      await this.#restFor(this.#nextDelayMs(result));
    }
  }

  /** Gives no result when the turn was skipped. */
  async #takeTurn(): Promise<SyncCycleResult | undefined> {
    const request = mergeRequests(this.#unfinished, this.#pending);
    this.#pending = undefined;
    this.#unfinished = undefined;
    const isWholeFolder = isWaitingForGroup(this.#scopeGroup);
    const { projectId } = this.#needs;
    if (isWholeFolder && !request?.allowScopeGroupWaitScan) {
      debug('poll', '스코프 그룹 선택 없음으로 사이클 스킵', { projectId });
      return undefined;
    }
    const cycleRequest = this.#toCycleRequest(request, isWholeFolder ? WHOLE_FOLDER : this.#scopeGroup);
    const { forceSubmitAll, forceHash, scopeGroup } = cycleRequest;
    const scope = { scopeGroupId: scopeGroup.activeGroupId, scopeFolderCount: scopeGroup.folders.length };
    debug('poll', '사이클 시작', { projectId, forceSubmitAll, forceHash, ...scope });
    const startedAt = performance.now();
    const result = await this.#runCycle(cycleRequest);
    debug('poll', '사이클 완료', { projectId, elapsed: `${Math.round(performance.now() - startedAt)}ms` });
    if (result.kind === 'applied') {
      // Jobs that ran meanwhile have failed only because the folder was missing.
      if (this.#missingFolder) await this.#needs.jobManager.retryFailed();
      this.#missingFolder?.abort();
      this.#missingFolder = undefined;
      this.#isInitial = false;
    } else this.#unfinished = request;
    return result;
  }

  #toCycleRequest(request: PendingCycleRequest | undefined, scopeGroup: ScopeGroupState): SyncCycleRequest {
    const revision = this.#scanRevision;
    return {
      forceSubmitAll: this.#isInitial || !!request?.forceSubmitAll,
      forceHash: !!request?.forceHash,
      requestSource: this.#isInitial ? 'initial_cycle' : (request?.source ?? 'polling_timeout'),
      refreshMode: request?.refreshMode,
      filter: this.#filter,
      scopeGroup,
      supportedExtensions: SYNC_SUPPORTED_EXTENSIONS,
      shouldDiscardScanResult: () => this.#scanRevision !== revision,
      signal: this.#stopping.signal,
    };
  }

  async #runCycle(request: SyncCycleRequest): Promise<SyncCycleResult> {
    this.#isCycleRunning = true;
    try {
      // A drive that has fallen silent may hold the cycle for long. It then ends by itself, without effect.
      return await untilAborted(this.#needs.runCycle(request), this.#stopping.signal);
    } catch (error) {
      if (!this.#stopping.signal.aborted) this.#handleFailure(error);
      return { kind: 'discarded' };
    } finally {
      this.#isCycleRunning = false;
    }
  }

  #handleFailure(error: unknown): void {
    errorConsoleLogger.error(error);
    if (this.#missingFolder || !codePartsOf(AppError.from(error).code).includes('BasePathNotFound')) return;
    this.#missingFolder = new AbortController();
    this.#needs.reportMissingFolder(error, this.#missingFolder.signal);
  }

  /** 0 waits until the loop is woken, as it does while the folder is missing. */
  #nextDelayMs(result: SyncCycleResult | undefined): number {
    const isSlow = result !== undefined && isSlowUnchangedScan(result);
    this.#slowUnchangedScans = isSlow ? this.#slowUnchangedScans + 1 : 0;
    if (this.#missingFolder) return 0;
    const { delayMs, reason } = computePollingDelay({
      configuredIntervalMs: this.#pollingIntervalMs,
      isScopeGroupWaiting: result === undefined,
      cycleResult: result,
      consecutiveSlowUnchangedScanCount: this.#slowUnchangedScans,
    });
    if (reason !== 'configured_interval') {
      const { projectId } = this.#needs;
      const details = result?.kind === 'applied' && {
        scanDurationMs: result.scanDurationMs,
        changedCount: result.changedCount,
        consecutiveSlowUnchangedScanCount: this.#slowUnchangedScans,
      };
      scanLog.info('scan_polling_backoff_scheduled', {
        projectId,
        reason,
        delayMs,
        configuredIntervalMs: this.#pollingIntervalMs,
        ...details,
      });
    }
    return delayMs;
  }

  async #restFor(delayMs: number): Promise<void> {
    if (this.#stopping.signal.aborted) return;
    this.#rest = new AbortController();
    const { signal } = this.#rest;
    const woken = new Promise<void>((resolve) => {
      signal.addEventListener('abort', () => resolve(), { once: true });
    });
    await (delayMs > 0 ? pause(delayMs, signal).catch(() => {}) : woken);
  }
}

function isWaitingForGroup({ isEnabled, activeGroupId }: ScopeGroupState): boolean {
  return isEnabled && activeGroupId === null;
}
