/*
 * Condenses a scan into the payload of its log events. File figures come from a single pass over
 * the entries that feeds running totals and counters, and it awaits a new time slice whenever the
 * current one is over. Error figures are worked out separately, because the event about file
 * errors uses them without the rest. Long lists are capped, with a flag beside them that tells
 * whether something was cut.
 */
import { TimeSlices } from '#shared/async/time-slices.ts';
import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { Counts, toOrderedCounts } from '../../../../core/diagnostics/counts.ts';
import { extensionOf, roundTo, sizeBucket } from '../../log/values.ts';
import type { ScanError } from '../listing/folder-listing.ts';
import type { NativeScanResult } from '../listing/scan-directory.ts';
import type { ScannedFile } from '../listing/scanned-tree.ts';
import type { ScanResources } from './resource-summary.ts';
import type { ScanRequest } from './scan-cache.ts';

const {
  documentSyncScanExtensionSummaryMaxCount: MAX_EXTENSIONS,
  documentSyncScanErrorSampleMaxCount: MAX_ERROR_SAMPLES,
} = diagnosticsRuntimeLimits;

/** A slow or troubled scan as its log event tells it. */
export async function summarizeFolderScan(
  request: ScanRequest,
  { entries, errors }: NativeScanResult,
  durationMs: number,
  resources: ScanResources,
) {
  // The rate is per second although the duration is in milliseconds: 3 entries in 1.5 ms give
  // 2000. A duration of 0 gives 0 and not Infinity, which JSON can't hold.
  return {
    basePath: request.basePath,
    entryCount: entries.length,
    errorCount: errors.length,
    includeCount: request.include.length,
    excludeCount: request.exclude.length,
    scopeFolderCount: request.scopeFolders.length,
    supportedExtensionCount: request.supportedExtensions.length,
    durationMs,
    ...resources,
    entriesPerSecond: durationMs > 0 ? roundTo(entries.length / (durationMs / 1000)) : 0,
    ...(await summarizeFiles(entries)),
    ...summarizeScanErrors(errors),
  };
}

async function summarizeFiles(files: readonly ScannedFile[]) {
  const sizes = new Series();
  const pathLengths = new Series();
  const pathDepths = new Series();
  const sizeBuckets = new Counts();
  const extensions = new Counts();
  const slices = new TimeSlices();
  for (const { path, size } of files) {
    if (slices.isOver) await slices.next();
    sizes.add(size);
    pathLengths.add(path.length);
    // Counts the parts of the path, the file name included, so "a/b.pdf" has depth 2 and "c.pdf"
    // has 1. Both kinds of slash separate, and several in a row count as one.
    pathDepths.add(path.split(/[\\/]+/).length);
    sizeBuckets.add(sizeBucket(size));
    // Files without an extension get a name of their own, so they show up in the counts and take
    // one of the capped places.
    extensions.add(extensionOf(path) || 'no_extension');
  }
  return {
    sizeBytesTotal: sizes.sum,
    averageFileSizeBytes: Math.round(sizes.average),
    largestFileSizeBytes: sizes.largest,
    sizeBucketCounts: sizeBuckets.ordered(),
    averagePathLength: roundTo(pathLengths.average),
    maxPathLength: pathLengths.largest,
    averagePathDepth: roundTo(pathDepths.average),
    maxPathDepth: pathDepths.largest,
    extensionCounts: extensions.ordered(MAX_EXTENSIONS),
    extensionUniqueCount: extensions.size,
    extensionCountsTruncated: extensions.size > MAX_EXTENSIONS,
  };
}

export function summarizeScanErrors(errors: readonly ScanError[]) {
  return {
    errorCodeCounts: toOrderedCounts(errors.map(({ code }) => code)),
    errorSamples: errors
      .slice(0, MAX_ERROR_SAMPLES)
      .map(({ code, path, message }) => ({ code, path, extension: extensionOf(path), message })),
    errorSamplesTruncated: errors.length > MAX_ERROR_SAMPLES,
  };
}

/**
 * Keeps running figures instead of the values, so memory doesn't grow with the number of files.
 */
class Series {
  sum = 0;
  /**
   * Starting at 0 suits sizes, lengths and depths, which are not negative, and gives 0 for an
   * empty folder.
   */
  largest = 0;
  #count = 0;

  get average(): number {
    // An empty series would otherwise give 0 / 0, which is NaN.
    return this.#count === 0 ? 0 : this.sum / this.#count;
  }

  add(value: number): void {
    this.sum += value;
    this.largest = Math.max(this.largest, value);
    this.#count++;
  }
}
