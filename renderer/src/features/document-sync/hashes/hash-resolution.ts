/*
 * Times how long the files of one tree take to be resolved, and logs the progress in steps and the
 * end once. It has to be started for each tree, which sets the clock and lets both be logged anew.
 */
import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { logSync } from '../sync-log.ts';

export interface HashCounts {
  syncablePathCount: number;
  resolvedHashCount: number;
  missingHashCount: number;
}

const PACE_MS = diagnosticsRuntimeLimits.documentSyncDebugBatchDefaultDebounceMs;

/** Writes down how long a tree's files take to get their content hashes. */
export class HashResolution {
  #startedAt: number | null = null;
  #isFinished = false;
  #decile = -1;
  #loggedAt = 0;

  get elapsedMs(): number | null {
    return this.#startedAt === null ? null : Math.max(0, Date.now() - this.#startedAt);
  }

  start(): void {
    this.#startedAt = Date.now();
    this.#isFinished = false;
    this.#decile = -1;
    this.#loggedAt = 0;
  }

  /**
   * Clears through start, then takes the clock away, so the elapsed time is null until the next
   * tree.
   */
  reset(): void {
    this.start();
    this.#startedAt = null;
  }

  progress(reason: 'file_tree_update' | 'hash_update', counts: HashCounts): void {
    if (counts.syncablePathCount === 0) return;
    // 37 of 120 files give floor(3.08), so decile 3; only a full count reaches 10.
    const decile = Math.floor((counts.resolvedHashCount / counts.syncablePathCount) * 10);
    const isDue = Date.now() - this.#loggedAt >= PACE_MS;
    if (reason === 'hash_update' && decile === this.#decile && !isDue) return;
    this.#decile = decile;
    this.#loggedAt = Date.now();
    logSync('renderer-sync', 'hash_resolution_progress', { reason, ...counts, elapsedMs: this.elapsedMs });
  }

  finish(counts: HashCounts): void {
    // Called at every settling of a complete tree, of which the first counts.
    if (this.#isFinished) return;
    this.#isFinished = true;
    logSync('renderer-sync', 'hash_resolution_finished', { ...counts, elapsedMs: this.elapsedMs });
  }
}
