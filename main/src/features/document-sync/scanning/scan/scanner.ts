/*
 * Turns a request for a folder into one listing, through a cache, and shapes the answer into
 * entries. The scan method fills in defaults, times and samples the listing, logs it and then
 * merges files and error records into one list. Errors about single paths become entries with a
 * code, while a missing base folder or a broken glob pattern is thrown. A caller that hands in its
 * earlier scan gets that same object back when the cache answers with the same result.
 */
import path from 'node:path';
import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { SYNC_SUPPORTED_EXTENSIONS } from '#shared/documents/types.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { errorConsoleLogger } from '#shared/log/error-console-logger.ts';
import { createDocSyncDebugLogger } from '../../log/debug-logger.ts';
import { docSyncLog } from '../../log/doc-sync-log.ts';
import { roundTo } from '../../log/values.ts';
import type { FolderScanEntry, FolderScanOptions } from '../contract.ts';
import type { ScanError } from '../listing/folder-listing.ts';
import { type NativeScanResult, scanDirectoryScopedAsync } from '../listing/scan-directory.ts';
import { DEFAULT_SCAN_EXCLUDES } from './default-excludes.ts';
import { startScanResourceSampler } from './resource-sampler.ts';
import type { ScanResources } from './resource-summary.ts';
import { createScanSnapshotCache, type ScanRequest, type ScanSnapshotCache } from './scan-cache.ts';
import { summarizeFolderScan, summarizeScanErrors } from './summary.ts';

const debug = createDocSyncDebugLogger('folder-scanner');
const log = docSyncLog('scan', 'folder-scanner');
const MIB = 1024 * 1024;

/** One for the process, so that whoever asks for the same folder at the same time shares a scan. */
const scanCache = createScanSnapshotCache(scanDirectoryScopedAsync);

/**
 * Callers that want the unchanged check keep this object and pass it as `before`. The check
 * compares `result` by identity, so a copy of the result would count as a change.
 */
export interface FolderScan {
  readonly entries: readonly FolderScanEntry[];
  readonly unsupportedPaths: readonly string[];
  /** What it was made of. */
  readonly result: NativeScanResult;
}

interface ScanReuse {
  /** A recent scan serves as well. */
  reuseSnapshot?: boolean;
  /** An earlier scan with the same options. Nothing has changed since when it is answered again. */
  before?: FolderScan;
}

/** Lists the documents of a folder. What could not be read is an entry too; only a missing folder is a failure. */
export class FolderScanner {
  readonly #cache: ScanSnapshotCache;

  /**
   * Scanners made without an argument share the cache of the process; a cache passed in keeps its
   * snapshots apart from it.
   */
  constructor(cache: ScanSnapshotCache = scanCache) {
    this.#cache = cache;
  }

  async scan(
    basePath: string,
    options: FolderScanOptions = {},
    { reuseSnapshot = false, before }: ScanReuse = {},
  ): Promise<FolderScan> {
    // The default excludes are there whatever the caller passes: its own are added to them and
    // can't replace them. The supported extensions, in contrast, are replaced as a whole.
    const request: ScanRequest = {
      basePath,
      include: options.include ?? [],
      exclude: [...DEFAULT_SCAN_EXCLUDES, ...(options.exclude ?? [])],
      supportedExtensions: options.supportedExtensions ?? SYNC_SUPPORTED_EXTENSIONS,
      scopeFolders: options.scopeFolders ?? [],
    };
    const sampler = startScanResourceSampler();
    const startedAt = performance.now();
    try {
      const result = await this.#cache.scan(request, reuseSnapshot, before?.result);
      // Taken before logging, so the time spent on the summary doesn't count as scan time.
      const durationMs = roundTo(performance.now() - startedAt);
      const isUnchanged = result === before?.result;
      await logScan(request, result, durationMs, sampler.finish(durationMs), isUnchanged);
      // Returning the same object lets callers notice by identity that nothing changed. It also
      // skips toEntries, so known errors are not reported to the console again.
      if (isUnchanged) return before;
      // toEntries may still throw for a missing base folder or a broken pattern. As logging comes
      // first, such a scan has its log events all the same.
      return { entries: toEntries(basePath, result), unsupportedPaths: result.unsupportedPaths, result };
    } catch (error) {
      // An AppError keeps its own code, such as BasePathNotFound; anything else is wrapped as
      // Fatal.
      throw error instanceof AppError ? error : AppError.wrap({ code: ['FolderScan', 'Fatal'] }, error);
    } finally {
      // Runs after finish as well, and is the only call that ends the sampling when the listing
      // throws.
      sampler.stop();
    }
  }
}

/** Error records come first; a file takes the place of an error at its path. */
function toEntries(basePath: string, { entries, errors }: NativeScanResult): readonly FolderScanEntry[] {
  // Without errors this is the listing's own array and not a copy, so changing it would change the
  // result that is compared and passed on later.
  if (errors.length === 0) return entries;
  const byPath = new Map<string, FolderScanEntry>();
  for (const error of errors) byPath.set(error.path, toErrorEntry(basePath, error));
  for (const entry of entries) byPath.set(entry.path, entry);
  return [...byPath.values()];
}

function toErrorEntry(basePath: string, error: ScanError): FolderScanEntry {
  // The win32 check alone won't do, because it also takes "/project" for absolute. "C:\Project"
  // passes it and fails the POSIX one, which makes it a Windows path.
  const isWindowsPath = path.win32.isAbsolute(basePath) && !path.posix.isAbsolute(basePath);
  const { relative, resolve } = isWindowsPath ? path.win32 : path.posix;
  // Resolving first makes ".", an empty path and the full base path all count as the base. The
  // win32 functions also ignore letter case here.
  const isBase = relative(basePath, resolve(basePath, error.path)) === '';
  const { code, message, systemCode } = error;

  const details = { basePath, path: error.path, message };
  // Below the base, NotFound is no reason to stop; it goes on and becomes an entry.
  if (code === 'NotFound' && isBase) {
    throw new AppError({ code: ['FolderScan', 'BasePathNotFound'], ...details });
  }
  if (code === 'GlobPatternInvalid') {
    throw new AppError({ code: ['FolderScan', 'GlobPatternInvalid'], ...details });
  }
  const report = new AppError({ code: ['FolderScan', code], ...details });
  if (code === 'NotFound') errorConsoleLogger.error(report);
  else errorConsoleLogger.warn(report);

  // The base is a folder whatever its kind says. Next comes the reported kind, and only without
  // one do the Windows rule and the trailing slash decide.
  const isFolder =
    isBase || (error.kind ? error.kind === 'directory' : isWindowsPath || error.path.endsWith('/'));
  // Size and time are 0 because nothing was read; whoever handles entries has to look at `error`
  // before trusting them. The message goes to the console report and is not part of the entry.
  return {
    path: error.path,
    ...(isFolder && { kind: 'directory' }),
    size: 0,
    mtimeMs: 0,
    error: systemCode ? { code, systemCode } : { code },
  };
}

async function logScan(
  request: ScanRequest,
  result: NativeScanResult,
  durationMs: number,
  resources: ScanResources,
  isUnchanged: boolean,
): Promise<void> {
  const { entries, errors } = result;
  const memoryMiB = roundTo(resources.processMemoryDelta.rssBytes / MIB);
  debug(
    'scan',
    `파일 ${entries.length}개, 오류 ${errors.length}개, ${durationMs}ms, CPU ${resources.processCpuDeltaMs}ms, 메모리 ${memoryMiB}MiB`,
  );
  const thresholdMs = diagnosticsRuntimeLimits.documentSyncSlowScanMs;
  const isSlow = durationMs >= thresholdMs;
  // Errors of an unchanged result were there in the earlier scan too, so they alone don't cause
  // another event. A slow scan is told each time.
  const isWorthTelling = isSlow || (errors.length > 0 && !isUnchanged);
  // Asked before the summary is made, since that walks through all files.
  if (!isWorthTelling || !log.isEnabled('folder_scan_finished')) return;

  const summary = await summarizeFolderScan(request, result, durationMs, resources);
  log.info('folder_scan_finished', summary);
  if (isSlow) {
    log.warn('folder_scan_slow', { ...summary, thresholdMs });
  }
  if (errors.length > 0) {
    const payload = { basePath: request.basePath, errorCount: errors.length, ...summarizeScanErrors(errors) };
    log.warn('folder_scan_file_errors_detected', payload);
  }
}
