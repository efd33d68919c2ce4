/*
 * Gathers figures about uploads that overlap in time and logs them as one event when the last has
 * ended. `begin` opens a batch if none is open and returns a token, `start` notes on it when the
 * upload was let through, and `finish` turns its times into durations and adds the result. The one
 * exported instance holds the current batch, so uploads from all callers share it. Each token has
 * to be finished once, or the batch stays open and no event is logged.
 */
import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { Counts } from '../../../core/diagnostics/counts.ts';
import { docSyncLog } from '../log/doc-sync-log.ts';
import { Durations } from '../log/durations.ts';
import { FirstSamples } from '../log/first-samples.ts';
import { extensionOf, fileNameOf, roundTo, sizeBucket } from '../log/values.ts';
import type { FolderScanEntry } from '../scanning/contract.ts';
import { percentile, toAscending } from './pace/percentile.ts';
import { isSuccess } from './storage-errors.ts';

const log = docSyncLog('upload', 'file-uploader');

const {
  documentSyncUploadLongestSampleMaxCount: MAX_LONGEST,
  documentSyncUploadFailureSampleMaxCount: MAX_FAILURES,
} = diagnosticsRuntimeLimits;
const EVENT = 'file_upload_batch_finished';

/** How an upload ended. */
export interface UploadResult {
  attempts: number;
  /** Null when no request was answered. */
  statusCode: number | null;
  errorKind?: string;
  networkCode?: string;
  error?: { message: string };
  /** The file goes later, it has not failed. */
  deferred?: boolean;
}

interface UploadToken {
  readonly entry: FolderScanEntry;
  readonly enqueuedAt: number;
  /** Null until the upload was let through. */
  startedAt: number | null;
}

interface Sample extends Omit<UploadResult, 'attempts' | 'deferred'> {
  name: string;
  bytes: number;
  totalMs: number;
  queueMs: number;
  uploadMs: number;
  retryCount: number;
}

interface ConfiguredLimits {
  maxConcurrentUploads: number;
  maxBytesInFlight: number;
}

/** Everything from the first upload under way to the moment when none is left, which may be a whole day. */
class UploadBatch {
  readonly #startedAt = Date.now();
  readonly #maxBytesInFlight: number;
  #configuredMaxConcurrent = 0;
  #inFlight = 0;
  #active = 0;
  #activeMax = 0;
  #queuedMax = 0;
  #submitted = 0;
  #completed = 0;
  #failed = 0;
  #deferred = 0;
  #bytes = 0;
  #retryCount = 0;
  readonly #total = new Durations();
  readonly #queue = new Durations();
  readonly #upload = new Durations();
  /**
   * Kept in full beside the `Durations`, one number per upload, because percentiles need the
   * single values.
   */
  readonly #queueTimes: number[] = [];
  readonly #uploadTimes: number[] = [];
  readonly #longest = new FirstSamples<Sample>(
    MAX_LONGEST,
    (a, b) => b.uploadMs - a.uploadMs || b.totalMs - a.totalMs,
  );
  readonly #failureSamples: Sample[] = [];
  readonly #failureKinds = new Counts();
  readonly #buckets = new Counts();
  readonly #extensions = new Counts();

  constructor(maxBytesInFlight: number) {
    this.#maxBytesInFlight = maxBytesInFlight;
  }

  get isOver(): boolean {
    return this.#inFlight <= 0;
  }

  begin({ path, size }: FolderScanEntry, maxConcurrentUploads: number): void {
    this.#inFlight++;
    this.#submitted++;
    // Callers may pass different limits during a batch; the highest is what
    // `concurrencyUtilization` is measured against.
    this.#configuredMaxConcurrent = Math.max(this.#configuredMaxConcurrent, maxConcurrentUploads);
    this.#buckets.add(sizeBucket(size));
    this.#extensions.add(extensionOf(path) || 'no_extension');
  }

  start(hasWaited: boolean): void {
    this.#active++;
    this.#activeMax = Math.max(this.#activeMax, this.#active);
    // This upload is already counted in `#active`, so 1 puts it back among those that waited. With
    // 3 in flight and the first just started, 3 - 1 + 1 gives 3.
    if (hasWaited) this.#queuedMax = Math.max(this.#queuedMax, 1, this.#inFlight - this.#active + 1);
  }

  finish({ entry, enqueuedAt, startedAt }: UploadToken, { attempts, deferred, ...result }: UploadResult) {
    this.#inFlight--;
    // An upload that ended before it was let through never raised `#active`, so it must not lower
    // it.
    if (startedAt !== null) this.#active--;
    const totalMs = Date.now() - enqueuedAt;
    // Without a start the waiting time is 0 and the whole time counts as upload time. Either way
    // `queueMs` and `uploadMs` add up to `totalMs`.
    const queueMs = (startedAt ?? enqueuedAt) - enqueuedAt;
    const uploadMs = totalMs - queueMs;
    // The first attempt is no retry, and 0 attempts must not give -1.
    const retryCount = Math.max(0, attempts - 1);
    this.#retryCount += retryCount;
    this.#total.add(totalMs);
    this.#queue.add(queueMs);
    this.#upload.add(uploadMs);
    this.#queueTimes.push(queueMs);
    this.#uploadTimes.push(uploadMs);

    const bytes = entry.size;
    // `attempts` and `deferred` were taken out of `result` above, so a sample carries `retryCount`
    // in place of the attempts.
    const sample = { name: fileNameOf(entry.path), bytes, retryCount, ...result, totalMs, queueMs, uploadMs };
    this.#longest.add(sample);
    if (isSuccess(result.statusCode)) {
      this.#completed++;
      this.#bytes += bytes;
      return;
    }
    // Deferred uploads stay out of `#failed` but still appear among the failure kinds and samples.
    if (deferred) this.#deferred++;
    else this.#failed++;
    // The most specific name wins: a 403 without `errorKind` or `networkCode` is counted under
    // "403".
    this.#failureKinds.add(`${result.errorKind ?? result.networkCode ?? result.statusCode ?? 'unknown'}`);
    if (this.#failureSamples.length < MAX_FAILURES) this.#failureSamples.push(sample);
  }

  summarize() {
    const bytes = this.#bytes;
    const durationMs = Date.now() - this.#startedAt;
    // Equals the number finished, because a summary is made only when nothing is in flight any
    // more.
    const finished = this.#submitted;
    const queueTimes = toAscending(this.#queueTimes);
    const uploadTimes = toAscending(this.#uploadTimes);
    return {
      submitted: this.#submitted,
      completed: this.#completed,
      failed: this.#failed,
      deferred: this.#deferred,
      bytes,
      retryCount: this.#retryCount,
      durationMs,
      throughputBps: durationMs > 0 ? Math.round(bytes / (durationMs / 1000)) : bytes,
      avgMbps: roundTo((bytes * 8) / 1e6 / (durationMs / 1000), 2),
      avgMs: this.#total.average(finished),
      queueAvgMs: this.#queue.average(finished),
      uploadAvgMs: this.#upload.average(finished),
      maxMs: this.#total.longest,
      queueMaxMs: this.#queue.longest,
      uploadMaxMs: this.#upload.longest,
      queueP50Ms: percentile(queueTimes, 50),
      queueP95Ms: percentile(queueTimes, 95),
      uploadP50Ms: percentile(uploadTimes, 50),
      uploadP95Ms: percentile(uploadTimes, 95),
      queueShare: roundTo(this.#queue.sum / this.#total.sum, 3),
      activeMax: this.#activeMax,
      queuedMax: this.#queuedMax,
      configuredMaxConcurrent: this.#configuredMaxConcurrent,
      maxBytesInFlight: this.#maxBytesInFlight,
      concurrencyUtilization: roundTo(this.#activeMax / this.#configuredMaxConcurrent, 3),
      longest: this.#longest.samples,
      longestTruncated: finished > this.#longest.samples.length,
      failureKinds: this.#failureKinds.ordered(),
      failureSamples: this.#failureSamples,
      failureSamplesTruncated: this.#failed + this.#deferred > this.#failureSamples.length,
      buckets: this.#buckets.ordered(),
      extensions: this.#extensions.ordered(),
    };
  }
}

/** Tells of the uploads of all projects in one event, once none is under way any more. */
class UploadBatchTelemetry {
  #batch: UploadBatch | undefined;

  begin(entry: FolderScanEntry, { maxConcurrentUploads, maxBytesInFlight }: ConfiguredLimits): UploadToken {
    // With the event switched off no batch is opened, but the caller still gets a token, so
    // `start` and `finish` can be called regardless.
    if (log.isEnabled(EVENT)) {
      // The byte limit is taken from the upload that opens the batch; later ones do not change it.
      this.#batch ??= new UploadBatch(maxBytesInFlight);
      this.#batch.begin(entry, maxConcurrentUploads);
    }
    return { entry, enqueuedAt: Date.now(), startedAt: null };
  }

  start(token: UploadToken): void {
    token.startedAt = Date.now();
    // Compared in whole milliseconds: an upload let through within the same one counts as not
    // having waited.
    this.#batch?.start(token.startedAt > token.enqueuedAt);
  }

  finish(token: UploadToken, result: UploadResult): void {
    this.#batch?.finish(token, result);
    // Also returns when there is no batch at all.
    if (!this.#batch?.isOver) return;
    log.info(EVENT, this.#batch.summarize());
    // Dropped so that the next `begin` opens a batch with its own start time and counts from zero.
    this.#batch = undefined;
  }
}

export const uploadBatchTelemetry = new UploadBatchTelemetry();
