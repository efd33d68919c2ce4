import type { DatabaseSync } from 'node:sqlite';
import { AppError } from '#shared/errors/app-error.ts';
import { errorConsoleLogger } from '#shared/errors/error-console-logger.ts';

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

const SQLITE_BUSY = 5;
/** One write at a time costs ten times as much as many together. */
const WRITE_DELAY_MS = 100;
const MAX_WAITING_WRITES = 1000;

/** The hashes of a project's files, so that none is read again before it changes. */
export class HashStore {
  readonly #db: DatabaseSync;
  readonly #select;
  readonly #insert;
  readonly #waiting = new Map<string, HashRecord>();
  #writeTimer: NodeJS.Timeout | undefined;

  constructor(db: DatabaseSync, { algorithmVersion }: { algorithmVersion: string }) {
    this.#db = db;
    db.exec(`
      CREATE TABLE IF NOT EXISTS hash_cache
        (path TEXT PRIMARY KEY, hash TEXT NOT NULL, size INTEGER NOT NULL, mtime_ms REAL NOT NULL);
      CREATE TABLE IF NOT EXISTS hash_cache_metadata (key TEXT PRIMARY KEY, value TEXT NOT NULL);
    `);
    this.#forgetOtherAlgorithms(algorithmVersion);
    this.#select = db.prepare('SELECT path, hash, size, mtime_ms AS mtimeMs FROM hash_cache WHERE path = ?');
    this.#insert = db.prepare(
      'INSERT OR REPLACE INTO hash_cache (path, hash, size, mtime_ms) VALUES (?, ?, ?, ?)',
    );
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
    if (this.#waiting.size >= MAX_WAITING_WRITES) this.flush();
    else this.#writeTimer ??= setTimeout(() => this.flush(), WRITE_DELAY_MS).unref();
  }

  /** Writes what waits. It is a cache: what cannot be written is hashed again some day. */
  flush(): void {
    clearTimeout(this.#writeTimer);
    this.#writeTimer = undefined;
    if (this.#waiting.size === 0) return;
    try {
      this.#db.exec('BEGIN IMMEDIATE');
      for (const { path, hash, size, mtimeMs } of this.#waiting.values()) {
        this.#insert.run(path, hash, size, mtimeMs);
      }
      this.#db.exec('COMMIT');
    } catch (error) {
      if (this.#db.isOpen && this.#db.isTransaction) this.#db.exec('ROLLBACK');
      if ((error as { errcode?: number }).errcode === SQLITE_BUSY) {
        this.#writeTimer = setTimeout(() => this.flush(), WRITE_DELAY_MS).unref();
        return;
      }
      errorConsoleLogger.warn(AppError.wrap({ code: ['Hash', 'Store'] }, error));
    }
    this.#waiting.clear();
  }

  [Symbol.dispose](): void {
    this.flush();
    clearTimeout(this.#writeTimer);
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

  #forgetOtherAlgorithms(version: string): void {
    const stored = this.#db
      .prepare("SELECT value FROM hash_cache_metadata WHERE key = 'algorithm_version'")
      .get();
    if (stored?.value === version) return;
    this.#db.exec('BEGIN; DELETE FROM hash_cache');
    this.#db
      .prepare("INSERT OR REPLACE INTO hash_cache_metadata (key, value) VALUES ('algorithm_version', ?)")
      .run(version);
    this.#db.exec('COMMIT');
  }
}
