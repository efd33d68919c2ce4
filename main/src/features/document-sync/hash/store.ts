import type { DatabaseSync } from 'node:sqlite';
import { setTimeout } from 'node:timers/promises';
import { AppError } from '#shared/errors/app-error.ts';
import { errorConsoleLogger } from '#shared/errors/error-console-logger.ts';
import { askDatabase } from '../workers/ask-database.ts';

export interface HashRecord {
  /** Relative to the project folder. */
  path: string;
  hash: string;
  size: number;
  mtimeMs: number;
}

export type HashMissReason = 'new_path' | 'size_and_mtime_changed' | 'size_changed' | 'mtime_changed';

export type HashLookupResult =
  { status: 'hit'; result: HashRecord } | { status: 'miss'; reason: HashMissReason; previous?: HashRecord };

/** One write at a time costs ten times as much as many together. */
const WRITE_DELAY_MS = 100;
const MAX_RECORDS_PER_WRITE = 2000;

/** The hashes of a project's files, so that none is read again before it changes. */
export class HashStore {
  readonly #databasePath: string;
  readonly #select;
  /** Not in the database yet. */
  readonly #waiting = new Map<string, HashRecord>();
  #writing: Promise<void> | undefined;

  constructor(db: DatabaseSync, { algorithmVersion }: { algorithmVersion: string }) {
    this.#databasePath = db.location() ?? '';
    db.exec(`
      CREATE TABLE IF NOT EXISTS hash_cache
        (path TEXT PRIMARY KEY, hash TEXT NOT NULL, size INTEGER NOT NULL, mtime_ms REAL NOT NULL)
        WITHOUT ROWID;
      CREATE TABLE IF NOT EXISTS hash_cache_metadata (key TEXT PRIMARY KEY, value TEXT NOT NULL);
    `);
    forgetOtherAlgorithms(db, algorithmVersion);
    this.#select = db.prepare('SELECT path, hash, size, mtime_ms AS mtimeMs FROM hash_cache WHERE path = ?');
  }

  lookup(path: string, size: number, mtimeMs: number): HashLookupResult {
    const record = this.#read(path);
    if (!record) return { status: 'miss', reason: 'new_path' };
    const hasSize = record.size === size;
    const hasTime = record.mtimeMs === mtimeMs;
    if (hasSize && hasTime) return { status: 'hit', result: record };
    const reason = hasSize ? 'mtime_changed' : hasTime ? 'size_changed' : 'size_and_mtime_changed';
    return { status: 'miss', reason, previous: record };
  }

  get(path: string, size: number, mtimeMs: number): HashRecord | undefined {
    const found = this.lookup(path, size, mtimeMs);
    return found.status === 'hit' ? found.result : undefined;
  }

  /** Found from now on, and written a little later together with others. */
  set(record: HashRecord): void {
    this.#waiting.set(record.path, record);
    this.#writing ??= this.#writeSoon();
  }

  /** To be called before the database is closed: the last hashes are written. */
  async [Symbol.asyncDispose](): Promise<void> {
    await this.#writing;
  }

  async #writeSoon(): Promise<void> {
    await setTimeout(WRITE_DELAY_MS, undefined, { ref: false });
    while (this.#waiting.size > 0) {
      const records = this.#waiting.values().take(MAX_RECORDS_PER_WRITE).toArray();
      await this.#write(records);
      for (const record of records) {
        if (this.#waiting.get(record.path) === record) this.#waiting.delete(record.path);
      }
    }
    this.#writing = undefined;
  }

  /** It is a cache: what cannot be written is hashed again some day. */
  async #write(records: readonly HashRecord[]): Promise<void> {
    try {
      await askDatabase({ kind: 'writeHashes', databasePath: this.#databasePath, records });
    } catch (error) {
      errorConsoleLogger.warn(AppError.wrap({ code: ['Hash', 'Store'] }, error));
    }
  }

  #read(path: string): HashRecord | undefined {
    const waiting = this.#waiting.get(path);
    if (waiting) return waiting;
    try {
      return this.#select.get(path) as HashRecord | undefined;
    } catch (error) {
      throw AppError.wrap({ code: ['Hash', 'Store'] }, error);
    }
  }
}

function forgetOtherAlgorithms(db: DatabaseSync, version: string): void {
  const stored = db.prepare("SELECT value FROM hash_cache_metadata WHERE key = 'algorithm_version'").get();
  if (stored?.value === version) return;
  db.exec('BEGIN; DELETE FROM hash_cache');
  db.prepare("INSERT OR REPLACE INTO hash_cache_metadata (key, value) VALUES ('algorithm_version', ?)").run(
    version,
  );
  db.exec('COMMIT');
}
