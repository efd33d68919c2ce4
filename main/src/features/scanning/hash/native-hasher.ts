import { AppError } from '#shared/errors/app-error.ts';
import { docSyncLog } from '../../../core/diagnostics/document-sync/bridge.ts';
import { summarizeDocSyncError } from '../../../core/diagnostics/document-sync/error-summary.ts';
import { extensionOf, fileNameOf } from '../../../core/diagnostics/document-sync/values.ts';
import type { HashResult, NativeHasherPool } from '../workers/hasher-pool.ts';
import type { HasherRuntimeMonitor } from './monitor/runtime-monitor.ts';

/** A file as the scan found it; its hash is asked for this content and no later one. */
export interface FileStamp {
  size: number;
  mtimeMs: number;
}

/** Hashes files of all projects in the threads that they share. */
export class NativeHasher {
  readonly #pool: NativeHasherPool;
  readonly #monitor: HasherRuntimeMonitor;

  constructor(pool: NativeHasherPool, monitor: HasherRuntimeMonitor) {
    this.#pool = pool;
    this.#monitor = monitor;
  }

  async computeHash(
    absolutePath: string,
    { size, mtimeMs }: FileStamp,
    signal?: AbortSignal,
  ): Promise<string> {
    signal?.throwIfAborted();
    const { promise, resolve, reject } = Promise.withResolvers<HashResult>();
    const token = this.#monitor.begin(absolutePath, size);
    const takeBack = this.#pool.computeHash(absolutePath, size, mtimeMs, (error, result) => {
      if (result) {
        this.#monitor.finish(token, result);
        resolve(result);
      } else {
        this.#monitor.fail(token, error);
        reject(AppError.wrap({ code: ['Hash', 'Native'] }, error));
      }
    });
    signal?.addEventListener('abort', takeBack);
    try {
      const result = await promise;
      signal?.throwIfAborted();
      return hashOf(absolutePath, result);
    } finally {
      signal?.removeEventListener('abort', takeBack);
    }
  }
}

function hashOf(absolutePath: string, result: HashResult): string {
  if (result.kind === 'Ok') return result.hash;
  const { kind, message } = result;
  if (kind !== 'StatFailed') throw new AppError({ code: ['Hash', kind], message });

  const error = new AppError({ code: ['Hash', 'Stat'], message, systemCode: result.systemCode });
  docSyncLog.warn({
    channel: 'hash',
    module: 'file-hasher',
    event: 'hash_stat_failed',
    payload: {
      fileName: fileNameOf(absolutePath),
      extension: extensionOf(absolutePath),
      error: summarizeDocSyncError(error),
    },
  });
  throw error;
}
