import path from 'node:path';
import { errorConsoleLogger } from '#shared/log/error-console-logger.ts';
import type { FileHashes, FolderScanEntry, HashRecord } from '../contract.ts';
import type { HashCacheSummary } from './cache-summary.ts';
import type { NativeHasher } from './native-hasher.ts';
import type { HashLookupResult, HashStore } from './store.ts';

export interface HashServiceParts {
  store: Pick<HashStore, 'lookup' | 'set'>;
  hasher: Pick<NativeHasher, 'computeHash'>;
  cacheSummary: Pick<HashCacheSummary, 'recordHit' | 'recordMiss' | 'recordForced'>;
  /** The part of the project that lies on the same drive as the file; the project's folder if it isn't given. */
  sourceOf?(path: string): string;
}

/** The hashes of a project's files; only those that changed are read. */
export class HashService implements FileHashes {
  readonly #parts: HashServiceParts;

  constructor(parts: HashServiceParts) {
    this.#parts = parts;
  }

  async calculate(basePath: string, entry: FolderScanEntry, signal?: AbortSignal): Promise<HashRecord> {
    const startedAt = performance.now();
    const found = this.#lookup(entry);
    const lookupMs = performance.now() - startedAt;
    if (found.status === 'hit') {
      this.#parts.cacheSummary.recordHit(lookupMs);
      return this.#addChangeTime(found.result, entry);
    }
    this.#parts.cacheSummary.recordMiss(entry, found, lookupMs);
    return this.#compute(basePath, entry, signal);
  }

  /** Reads the file even if its hash is known. */
  async calculateForced(basePath: string, entry: FolderScanEntry, signal?: AbortSignal): Promise<HashRecord> {
    this.#parts.cacheSummary.recordForced(entry);
    return this.#compute(basePath, entry, signal);
  }

  /** A cache that cannot be read costs a hash, never a file. */
  #lookup({ path, size, mtimeMs, ctimeMs }: FolderScanEntry): HashLookupResult {
    try {
      return this.#parts.store.lookup(path, size, mtimeMs, ctimeMs);
    } catch (error) {
      errorConsoleLogger.warn(error);
      return { status: 'miss', reason: 'new_path' };
    }
  }

  /** Records of earlier versions lack it, without which nobody sees that the file is replaced. */
  #addChangeTime(record: HashRecord, { ctimeMs }: FolderScanEntry): HashRecord {
    if (!ctimeMs || typeof record.ctimeMs === 'number') return record;
    const completed = { ...record, ctimeMs };
    this.#parts.store.set(completed);
    return completed;
  }

  async #compute(basePath: string, entry: FolderScanEntry, signal?: AbortSignal): Promise<HashRecord> {
    const { size, mtimeMs } = entry;
    const { hasher, sourceOf = () => '' } = this.#parts;
    const folder = path.join(basePath, sourceOf(entry.path));
    const { hash, ctimeMs } = await hasher.computeHash(path.join(basePath, entry.path), entry, {
      folder,
      signal,
    });
    const record = { path: entry.path, hash, size, mtimeMs, ctimeMs };
    this.#parts.store.set(record);
    return record;
  }
}
