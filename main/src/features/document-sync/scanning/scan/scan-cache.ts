/*
 * Keeps scans that are running and a few finished results, both under a key made from the request.
 * A request first joins a running scan, then takes a stored result if reuse is allowed, and
 * otherwise starts a new one.
 */
import type { NativeScanResult, scanDirectoryScopedAsync } from '../listing/scan-directory.ts';

export interface ScanRequest {
  basePath: string;
  include: readonly string[];
  exclude: readonly string[];
  supportedExtensions: readonly string[];
  scopeFolders: readonly string[];
}

export interface ScanSnapshotCache {
  /**
   * Equal requests share a running scan; only who asks for reuse gets the result of an earlier one. Who has one
   * gets the same again if nothing has changed since.
   */
  scan(request: ScanRequest, reuseSnapshot?: boolean, before?: NativeScanResult): Promise<NativeScanResult>;
}

const TIME_TO_LIVE_MS = 10 * 60_000;
const MAX_RESULTS = 2;
const MAX_ENTRIES = 600_000;

export function createScanSnapshotCache(scanner: typeof scanDirectoryScopedAsync): ScanSnapshotCache {
  const running = new Map<string, Promise<NativeScanResult>>();
  /** The oldest first. */
  const stored = new Map<string, { result: NativeScanResult; expiry: NodeJS.Timeout }>();

  const forget = (key: string) => {
    clearTimeout(stored.get(key)?.expiry);
    stored.delete(key);
  };
  const store = (key: string, result: NativeScanResult) => {
    // A result above the limit would push out the others and still not fit.
    if (result.errors.length > 0 || countFiles(result) > MAX_ENTRIES) return;
    stored.set(key, { result, expiry: setTimeout(() => forget(key), TIME_TO_LIVE_MS).unref() });
    // Drops results from the oldest on until both limits hold. The newest fits on its own, so it
    // stays.
    for (const oldest of stored.keys()) {
      const entryCount = stored.values().reduce((sum, { result }) => sum + countFiles(result), 0);
      if (stored.size <= MAX_RESULTS && entryCount <= MAX_ENTRIES) break;
      forget(oldest);
    }
  };
  const scanAnew = async (key: string, request: ScanRequest, before?: NativeScanResult) => {
    try {
      const { basePath, include, exclude, supportedExtensions, scopeFolders } = request;
      const result = await scanner(basePath, include, exclude, supportedExtensions, scopeFolders, before);
      store(key, result);
      return result;
    } finally {
      // Runs after the result was stored, so no request in between finds neither; a failed scan is
      // removed as well and can be tried again.
      running.delete(key);
    }
  };

  return {
    scan(request, reuseSnapshot = false, before = undefined) {
      const { basePath, include, exclude, supportedExtensions, scopeFolders } = request;
      // The order of patterns and folders counts: the same ones in another order make another key.
      // `before` is not part of it, so whoever joins a running scan has their own `before`
      // ignored.
      const key = JSON.stringify([basePath, include, exclude, supportedExtensions, scopeFolders]);
      const result = running.get(key) ?? (reuseSnapshot ? stored.get(key)?.result : undefined);
      if (result) return Promise.resolve(result);
      // Also clears the timer, which would otherwise delete the new result too early, and lets the
      // key move to the end of the order.
      forget(key);
      // Starts the scan only after it is registered below. If the scanner threw at once, the
      // cleanup would otherwise come before the registration and the failure would stay there for
      // good.
      const scan = Promise.resolve().then(() => scanAnew(key, request, before));
      running.set(key, scan);
      return scan;
    },
  };
}

function countFiles({ entries, unsupportedPaths }: NativeScanResult): number {
  return entries.length + unsupportedPaths.length;
}
