import { setImmediate } from 'node:timers/promises';
import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { summarizeError } from '../../../core/diagnostics/error-summary.ts';
import { docSyncLog } from '../log/doc-sync-log.ts';
import { createDocSyncTraceId, roundTo } from '../log/values.ts';
import type { SnapshotDiffCounts } from '../scanning/contract.ts';
import { flushScanIdleSummary, recordIdleCycle } from './idle-summary.ts';
import { buildCycleStartPayload, type CycleStartPayload, type SyncCycleRequest } from './request.ts';

const log = docSyncLog('scan', 'sync-cycle');

/** What a cycle came to. */
export interface CycleOutcome {
  scannedCount: number;
  validFileCount: number;
  invalidFileCount: number;
  /** Null without an earlier snapshot. */
  diff: SnapshotDiffCounts | null;
  changedCount: number;
  removedCount: number;
  queuedCount: number;
  savedSnapshot: boolean;
}

/**
 * Measures the phases of a cycle. It logs them at the end, since cycles without changes are not logged one
 * by one.
 */
export class CycleLog {
  readonly #request: SyncCycleRequest;
  readonly #start: CycleStartPayload;
  readonly #operationId: string;
  readonly #startedAt = performance.now();
  readonly #phaseDurationsMs: Record<string, number> = {};
  #phase = 'start';

  constructor(projectId: number, basePath: string, request: SyncCycleRequest) {
    this.#request = request;
    this.#start = buildCycleStartPayload(projectId, basePath, request);
    this.#operationId = createDocSyncTraceId('sync_cycle', projectId);
  }

  get scanDurationMs(): number {
    return this.#phaseDurationsMs.scan ?? 0;
  }

  /** Runs a phase, then yields to other tasks and stops if the cycle was aborted. */
  async time<Result>(phase: string, work: () => Result | Promise<Result>): Promise<Result> {
    this.#phase = phase;
    const startedAt = performance.now();
    const result = await work();
    this.#phaseDurationsMs[phase] = roundTo(performance.now() - startedAt);
    await setImmediate();
    this.#request.signal?.throwIfAborted();
    return result;
  }

  discarded(scannedCount: number): void {
    this.#tellOfStart();
    this.#write('warn', 'scan_cycle_discarded', {
      scannedCount,
      ...this.#timing(),
      reason: 'scan_revision_changed',
    });
  }

  failed(error: unknown): void {
    flushScanIdleSummary(this.#start, this.#operationId);
    this.#write('error', 'scan_cycle_failed', {
      ...this.#timing(),
      failedPhase: this.#phase,
      error: summarizeError(error),
    });
  }

  finished({ scannedCount, diff, ...outcome }: CycleOutcome): void {
    const timing = this.#timing();
    const { forceSubmitAll } = this.#request;
    if (!forceSubmitAll && this.#isIdle(outcome)) {
      const { validFileCount } = outcome;
      recordIdleCycle({ operationId: this.#operationId, start: this.#start, validFileCount, ...timing });
      return;
    }
    const { validFileCount, invalidFileCount } = outcome;
    this.#tellOfStart();
    this.#write('info', 'scan_entries_validated', { scannedCount, validFileCount, invalidFileCount });
    if (diff) {
      const diffDurationMs = this.#phaseDurationsMs.snapshotDiff;
      this.#write('info', 'folder_snapshot_diffed', { ...diff, forceSubmitAll, diffDurationMs });
    }
    this.#write('info', 'scan_cycle_finished', { result: 'applied', ...outcome, ...timing });
  }

  #isIdle(outcome: Omit<CycleOutcome, 'scannedCount' | 'diff'>): boolean {
    const { invalidFileCount, changedCount, removedCount, queuedCount, savedSnapshot } = outcome;
    const hasNews = invalidFileCount + changedCount + removedCount + queuedCount > 0 || savedSnapshot;
    return !hasNews && this.scanDurationMs < diagnosticsRuntimeLimits.documentSyncSlowScanMs;
  }

  #tellOfStart(): void {
    flushScanIdleSummary(this.#start, this.#operationId);
    this.#write('info', 'scan_cycle_started', this.#start);
  }

  #timing() {
    return {
      durationMs: roundTo(performance.now() - this.#startedAt),
      scanDurationMs: this.scanDurationMs,
      phaseDurationsMs: this.#phaseDurationsMs,
    };
  }

  #write(level: 'info' | 'warn' | 'error', event: string, payload: object): void {
    log[level](event, { projectId: this.#start.projectId, ...payload }, { operationId: this.#operationId });
  }
}
