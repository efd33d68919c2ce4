/*
 * Collects the figures of one stretch of hashing: begin counts a file when it is handed over, end
 * files its outcome and times, and summarize turns it all into the payload of a log event. Counts
 * go on without limit while the samples of failed and longest files are capped, and flags in the
 * summary tell where samples or extensions were cut.
 */
import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { Counts } from '../../../../../core/diagnostics/counts.ts';
import { type ErrorSummary, summarizeError } from '../../../../../core/diagnostics/error-summary.ts';
import { Durations } from '../../../log/durations.ts';
import { FirstSamples } from '../../../log/first-samples.ts';
import { extensionOf, fileNameOf, roundTo, sizeBucket } from '../../../log/values.ts';
import type { HashResult } from '../threads/hasher-pool.ts';

const {
  documentSyncHashLongestSampleMaxCount: MAX_LONGEST,
  documentSyncHashFailureSampleMaxCount: MAX_FAILURES,
  documentSyncHashExtensionSummaryMaxCount: MAX_EXTENSIONS,
} = diagnosticsRuntimeLimits;

/** A file that the threads are done with. */
export interface HashOutcome {
  filePath: string;
  sizeBytes: number;
  /** Of all that it took, with the parts of it. */
  totalMs: number;
  queueMs: number;
  computeMs: number;
  /**
   * A result can be a failure too, if its kind isn't 'Ok'; error stands for files that brought no
   * result at all.
   */
  result?: HashResult;
  error?: unknown;
}

interface Sample {
  name: string;
  outcome: 'ok' | 'failed';
  bytes: number;
  totalMs: number;
  queueMs: number;
  computeMs: number;
}

/** Everything from the first file in hand to the moment when none is left. */
export class BusyPeriod {
  /**
   * The period starts with the construction of the object, so it has to be created when the first
   * file comes in.
   */
  readonly #startedAt = performance.now();
  readonly #buckets = new Counts();
  readonly #extensions = new Counts();
  readonly #failureKinds = new Counts();
  readonly #failures: (Sample & { kind?: string; message?: string; error?: ErrorSummary })[] = [];
  /**
   * Ordered by computing time, so that a file isn't called slow for having queued; the total
   * decides between equals.
   */
  readonly #longest = new FirstSamples<Sample>(
    MAX_LONGEST,
    (a, b) => b.computeMs - a.computeMs || b.totalMs - a.totalMs,
  );
  #submitted = 0;
  #completed = 0;
  #failed = 0;
  #bytes = 0;
  readonly #total = new Durations();
  readonly #queue = new Durations();
  readonly #compute = new Durations();

  begin(filePath: string, sizeBytes: number): void {
    this.#submitted++;
    this.#buckets.add(sizeBucket(sizeBytes));
    // A file without an extension gets a name of its own instead of an empty key.
    this.#extensions.add(extensionOf(filePath) || 'no_extension');
  }

  end({ filePath, sizeBytes, totalMs, queueMs, computeMs, result, error }: HashOutcome): void {
    const isOk = result?.kind === 'Ok';
    const sample: Sample = {
      name: fileNameOf(filePath),
      outcome: isOk ? 'ok' : 'failed',
      bytes: sizeBytes,
      totalMs,
      queueMs,
      computeMs,
    };
    // Failed files count in the times and among the longest as well, which is why the averages
    // divide by completed and failed together.
    this.#total.add(totalMs);
    this.#queue.add(queueMs);
    this.#compute.add(computeMs);
    this.#longest.add(sample);
    if (isOk) {
      this.#completed++;
      // Only bytes of completed files count, so failures don't raise the throughput.
      this.#bytes += sizeBytes;
      return;
    }
    this.#failed++;
    // The kind of the result comes first, then the name of the error; something thrown that is no
    // Error becomes 'unknown'.
    this.#failureKinds.add(result?.kind ?? (error instanceof Error ? error.name : 'unknown'));
    // Past the limit only the sample is dropped; the failure and its kind are already counted.
    if (this.#failures.length === MAX_FAILURES) return;
    // Not every kind of result has a message, hence the check and the empty text in its place.
    const reason = result
      ? { kind: result.kind, message: 'message' in result ? result.message : '' }
      : { error: summarizeError(error) };
    this.#failures.push({ ...sample, ...reason });
  }

  summarize() {
    const finished = this.#completed + this.#failed;
    const durationMs = roundTo(performance.now() - this.#startedAt);
    // 3,000,000 bytes in 1500 ms give a throughput of 2,000,000 per second. A duration rounded to
    // 0 would divide by zero, so the bytes themselves are given then.
    return {
      submitted: this.#submitted,
      completed: this.#completed,
      failed: this.#failed,
      bytes: this.#bytes,
      durationMs,
      throughputBps: durationMs > 0 ? Math.round(this.#bytes / (durationMs / 1000)) : this.#bytes,
      avgMs: this.#total.average(finished),
      maxMs: this.#total.longest,
      queueAvgMs: this.#queue.average(finished),
      queueMaxMs: this.#queue.longest,
      computeAvgMs: this.#compute.average(finished),
      computeMaxMs: this.#compute.longest,
      longest: this.#longest.samples,
      longestTruncated: finished > this.#longest.samples.length,
      failureKinds: this.#failureKinds.ordered(),
      failureSamples: this.#failures,
      failureSamplesTruncated: this.#failed > this.#failures.length,
      buckets: this.#buckets.ordered(),
      extensions: this.#extensions.ordered(MAX_EXTENSIONS),
      extensionUnique: this.#extensions.size,
      extensionTruncated: this.#extensions.size > MAX_EXTENSIONS,
    };
  }
}
