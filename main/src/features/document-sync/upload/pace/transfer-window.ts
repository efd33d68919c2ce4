/*
 * Collects what happened to transfers between two decisions about the target and condenses it into
 * one summary. The limiter calls `add` for each ended transfer and raises the public maxima
 * itself; `summarize` then derives rates, shares and percentiles. A window is not reset but
 * replaced by a new one, whose clock starts when it is created.
 */
import { roundTo } from '../../log/values.ts';
import { isSuccess } from '../storage-errors.ts';
import { percentile, toAscending } from './percentile.ts';

/** What a limiter learns of a transfer that has ended. */
export interface TransferResult {
  /** Null when the storage gave no answer. */
  statusCode: number | null;
  retryCount: number;
  uploadMs: number;
  errorKind?: string;
  networkCode?: string;
}

export interface UploadWindowSummary {
  elapsedMs: number;
  samples: number;
  completed: number;
  failed: number;
  bytes: number;
  filesPerSec: number;
  /**
   * Megabits per second: 25,000,000 arrived bytes in 5000 ms are 200 megabits in 5 seconds, which
   * gives 40.
   */
  mbps: number;
  retryCount: number;
  /**
   * Waiting time as a part of waiting and uploading together: 150 ms against 850 ms gives 0.15.
   */
  queueShare: number;
  queueP95Ms: number;
  uploadP95Ms: number;
  fileSizeP95Bytes: number;
  activeMax: number;
  /**
   * `activeMax` divided by the target of the window: 12 files at a target of 16 give 0.75.
   */
  activeUtilization: number;
  queuedSamples: number;
  queuedMax: number;
  bytesInFlightMax: number;
}

/** Counts the transfers of one stretch of time, by which the next one is paced. */
export class TransferWindow {
  readonly startedAt = Date.now();
  activeMax = 0;
  queuedMax = 0;
  bytesInFlightMax = 0;
  #failed = 0;
  #retryCount = 0;
  readonly #queueDurations: number[] = [];
  readonly #uploadDurations: number[] = [];
  /** Of the files that arrived. */
  readonly #fileSizes: number[] = [];

  get samples(): number {
    return this.#uploadDurations.length;
  }

  add(size: number, queueMs: number, { statusCode, retryCount, uploadMs }: TransferResult): void {
    // A failed transfer leaves its durations but no size, so `samples` is completed plus failed,
    // while `bytes` and the rates speak of arrivals alone.
    if (isSuccess(statusCode)) this.#fileSizes.push(size);
    else this.#failed++;
    this.#retryCount += Math.max(0, retryCount);
    this.#queueDurations.push(queueMs);
    this.#uploadDurations.push(Math.max(0, uploadMs));
  }

  summarize(targetMaxFiles: number): UploadWindowSummary {
    // At least 1 ms, so that the rates below do not divide by zero.
    const elapsedMs = Math.max(1, Date.now() - this.startedAt);
    const bytes = sum(this.#fileSizes);
    const queueMs = sum(this.#queueDurations);
    return {
      elapsedMs,
      samples: this.samples,
      completed: this.#fileSizes.length,
      failed: this.#failed,
      bytes,
      filesPerSec: roundTo((this.#fileSizes.length / elapsedMs) * 1000, 2),
      mbps: roundTo((bytes * 8) / 1e6 / (elapsedMs / 1000), 2),
      retryCount: this.#retryCount,
      queueShare: roundTo(queueMs / (queueMs + sum(this.#uploadDurations)), 3),
      queueP95Ms: roundTo(percentile(toAscending(this.#queueDurations), 95), 1),
      uploadP95Ms: roundTo(percentile(toAscending(this.#uploadDurations), 95), 1),
      fileSizeP95Bytes: roundTo(percentile(toAscending(this.#fileSizes), 95), 1),
      activeMax: this.activeMax,
      activeUtilization: roundTo(this.activeMax / targetMaxFiles, 3),
      queuedSamples: this.#queueDurations.filter((duration) => duration > 0).length,
      queuedMax: this.queuedMax,
      bytesInFlightMax: this.bytesInFlightMax,
    };
  }
}

function sum(values: readonly number[]): number {
  return values.reduce((total, value) => total + value, 0);
}
