import { AppError } from '#shared/errors/app-error.ts';
import { summarizeError } from '../../../../core/diagnostics/error-summary.ts';
import { docSyncLog } from '../../log/doc-sync-log.ts';
import { extensionOf, fileNameOf } from '../../log/values.ts';
import type { HasherRuntimeMonitor } from './monitor/runtime-monitor.ts';
import type { HashCallback, HashResult, NativeHasherPool } from './threads/hasher-pool.ts';

const log = docSyncLog('hash', 'file-hasher');

/** A file as the scan found it; its hash is asked for this content and no later one. */
export interface FileStamp {
  size: number;
  mtimeMs: number;
}

export type HashedFile = Extract<HashResult, { kind: 'Ok' }>;

export interface HashingOptions {
  /** The file lies on its drive. Files of different folders don't wait for each other. */
  folder?: string;
  signal?: AbortSignal;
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
    { folder, signal }: HashingOptions = {},
  ): Promise<HashedFile> {
    signal?.throwIfAborted();
    const { promise, resolve, reject } = Promise.withResolvers<HashResult>();
    const token = this.#monitor.begin(absolutePath, size);
    const take: HashCallback = (error, result) => {
      if (result) {
        this.#monitor.finish(token, result);
        resolve(result);
      } else {
        this.#monitor.fail(token, error);
        const { code } = error as NodeJS.ErrnoException;
        reject(AppError.wrap({ code: ['Hash', 'Native'], ...(code && { systemCode: code }) }, error));
      }
    };
    const takeBack = this.#pool.computeHash(absolutePath, size, mtimeMs, take, folder);
    signal?.addEventListener('abort', takeBack);
    try {
      const result = await promise;
      signal?.throwIfAborted();
      return assertHashed(absolutePath, result);
    } finally {
      signal?.removeEventListener('abort', takeBack);
    }
  }
}

function assertHashed(absolutePath: string, result: HashResult): HashedFile {
  if (result.kind === 'Ok') return result;
  const { kind, message } = result;
  const systemCode = 'systemCode' in result && result.systemCode;
  const details = { message, ...(systemCode && { systemCode }) };
  if (kind !== 'StatFailed') throw new AppError({ code: ['Hash', kind], ...details });

  const error = new AppError({ code: ['Hash', 'Stat'], ...details });
  log.warn('hash_stat_failed', {
    fileName: fileNameOf(absolutePath),
    extension: extensionOf(absolutePath),
    error: summarizeError(error),
  });
  throw error;
}
