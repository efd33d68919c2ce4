import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { isDocSyncEventEnabled } from '../diagnostics/allow-sets.ts';
import { docSyncLog } from '../diagnostics/bridge.ts';
import { extensionOf, fileNameOf, roundTo, sizeBucket, toOrderedCounts } from '../diagnostics/values.ts';
import type { FolderScanEntry } from '../scan/entry.ts';
import { percentile } from './pace/percentile.ts';
import { isSuccess } from './storage-errors.ts';

const EVENT = { module: 'file-uploader', event: 'file_upload_batch_finished' };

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

interface FinishedUpload extends UploadResult {
  entry: FolderScanEntry;
  totalMs: number;
  queueMs: number;
  uploadMs: number;
}

interface ConfiguredLimits {
  maxConcurrentUploads: number;
  maxBytesInFlight: number;
}

/** Tells of the uploads of all projects in one event, once none is under way any more. */
class UploadBatchTelemetry {
  #startedAt = 0;
  #inFlight = 0;
  #active = 0;
  #activeMax = 0;
  #queuedMax = 0;
  #configuredMaxConcurrent = 0;
  #maxBytesInFlight = 0;
  #finished: FinishedUpload[] = [];

  begin(entry: FolderScanEntry, { maxConcurrentUploads, maxBytesInFlight }: ConfiguredLimits): UploadToken {
    const token: UploadToken = { entry, enqueuedAt: Date.now(), startedAt: null };
    if (!isDocSyncEventEnabled(EVENT)) return token;
    if (this.#inFlight++ === 0) {
      this.#startedAt = token.enqueuedAt;
      this.#maxBytesInFlight = maxBytesInFlight;
    }
    this.#configuredMaxConcurrent = Math.max(this.#configuredMaxConcurrent, maxConcurrentUploads);
    return token;
  }

  start(token: UploadToken): void {
    token.startedAt = Date.now();
    if (this.#inFlight === 0) return;
    this.#active++;
    this.#activeMax = Math.max(this.#activeMax, this.#active);
    if (token.startedAt > token.enqueuedAt) {
      this.#queuedMax = Math.max(this.#queuedMax, 1, this.#inFlight - this.#active + 1);
    }
  }

  finish({ entry, enqueuedAt, startedAt }: UploadToken, result: UploadResult): void {
    if (this.#inFlight === 0) return;
    const totalMs = Date.now() - enqueuedAt;
    const queueMs = (startedAt ?? enqueuedAt) - enqueuedAt;
    this.#finished.push({ ...result, entry, totalMs, queueMs, uploadMs: totalMs - queueMs });
    if (startedAt !== null) this.#active--;
    if (--this.#inFlight > 0) return;
    docSyncLog.info({ ...EVENT, channel: 'upload', payload: this.#summarize() });
    this.#finished = [];
    this.#activeMax = this.#queuedMax = this.#configuredMaxConcurrent = 0;
  }

  #summarize() {
    const finished = this.#finished;
    const completed = finished.filter(({ statusCode }) => isSuccess(statusCode));
    const others = finished.filter(({ statusCode }) => !isSuccess(statusCode));
    const failed = others.filter(({ deferred }) => !deferred);
    const bytes = sum(completed.map(({ entry }) => entry.size));
    const durationMs = Date.now() - this.#startedAt;
    return {
      submitted: finished.length,
      completed: completed.length,
      failed: failed.length,
      deferred: others.length - failed.length,
      bytes,
      retryCount: sum(finished.map(retryCountOf)),
      durationMs,
      throughputBps: durationMs > 0 ? Math.round(bytes / (durationMs / 1000)) : bytes,
      avgMbps: roundTo((bytes * 8) / 1e6 / (durationMs / 1000), 2),
      ...summarizeTimes(finished),
      activeMax: this.#activeMax,
      queuedMax: this.#queuedMax,
      configuredMaxConcurrent: this.#configuredMaxConcurrent,
      maxBytesInFlight: this.#maxBytesInFlight,
      concurrencyUtilization: roundTo(this.#activeMax / this.#configuredMaxConcurrent, 3),
      ...summarizeSamples(finished, others),
      buckets: toOrderedCounts(finished.map(({ entry }) => sizeBucket(entry.size))),
      extensions: toOrderedCounts(finished.map(({ entry }) => extensionOf(entry.path) || 'no_extension')),
    };
  }
}

function summarizeTimes(finished: readonly FinishedUpload[]) {
  const totals = finished.map(({ totalMs }) => totalMs);
  const queues = finished.map(({ queueMs }) => queueMs);
  const uploads = finished.map(({ uploadMs }) => uploadMs);
  return {
    avgMs: roundTo(sum(totals) / finished.length),
    queueAvgMs: roundTo(sum(queues) / finished.length),
    uploadAvgMs: roundTo(sum(uploads) / finished.length),
    maxMs: percentile(totals, 100),
    queueMaxMs: percentile(queues, 100),
    uploadMaxMs: percentile(uploads, 100),
    queueP50Ms: percentile(queues, 50),
    queueP95Ms: percentile(queues, 95),
    uploadP50Ms: percentile(uploads, 50),
    uploadP95Ms: percentile(uploads, 95),
    queueShare: roundTo(sum(queues) / sum(totals), 3),
  };
}

function summarizeSamples(finished: readonly FinishedUpload[], others: readonly FinishedUpload[]) {
  const longest = finished
    .toSorted((a, b) => b.uploadMs - a.uploadMs || b.totalMs - a.totalMs)
    .slice(0, diagnosticsRuntimeLimits.documentSyncUploadLongestSampleMaxCount);
  const failures = others.slice(0, diagnosticsRuntimeLimits.documentSyncUploadFailureSampleMaxCount);
  return {
    longest: longest.map(toSample),
    longestTruncated: finished.length > longest.length,
    failureKinds: toOrderedCounts(
      others.map(
        ({ errorKind, networkCode, statusCode }) => `${errorKind ?? networkCode ?? statusCode ?? 'unknown'}`,
      ),
    ),
    failureSamples: failures.map(toSample),
    failureSamplesTruncated: others.length > failures.length,
  };
}

function toSample({ entry, attempts: _attempts, deferred: _deferred, ...upload }: FinishedUpload) {
  return {
    name: fileNameOf(entry.path),
    bytes: entry.size,
    retryCount: retryCountOf({ attempts: _attempts }),
    ...upload,
  };
}

function retryCountOf({ attempts }: Pick<UploadResult, 'attempts'>): number {
  return Math.max(0, attempts - 1);
}

function sum(values: readonly number[]): number {
  return values.reduce((total, value) => total + value, 0);
}

export const uploadBatchTelemetry = new UploadBatchTelemetry();
