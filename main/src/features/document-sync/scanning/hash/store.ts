import type { DatabaseSync } from 'node:sqlite';
import { AppError } from '#shared/errors/app-error.ts';
import { errorConsoleLogger } from '#shared/log/error-console-logger.ts';
import { pause } from '../../../../core/async/pause.ts';
import { addColumn } from '../../../../core/db/add-column.ts';
import type { HashRecord } from '../contract.ts';
import { askDatabase } from '../database/ask-database.ts';

export type HashMissReason =
  'new_path' | 'size_and_mtime_changed' | 'size_changed' | 'mtime_changed' | 'file_replaced';

export type HashLookupResult =
  { status: 'hit'; result: HashRecord } | { status: 'miss'; reason: HashMissReason; previous?: HashRecord };

/** One write at a time costs ten times as much as many together. */
const WRITE_DELAY_MS = 100;
const MAX_RECORDS_PER_WRITE = 2000;

/** The hashes of a project's files, so that none is read again before it changes. */
export class HashStore {
  /** Null for one in memory. */
  readonly #databasePath: string | null;
  readonly #select;
  /** What the database doesn't hold, or not yet. */
  readonly #unwritten = new Map<string, HashRecord>();
  readonly #toWrite: HashRecord[] = [];
  readonly #closing = new AbortController();
  #writing: Promise<void> | undefined;

  constructor(db: DatabaseSync, { algorithmVersion }: { algorithmVersion: string }) {
    this.#databasePath = db.location();
    db.exec(`
      CREATE TABLE IF NOT EXISTS hash_cache
        (path TEXT PRIMARY KEY, hash TEXT NOT NULL, size INTEGER NOT NULL, mtime_ms REAL NOT NULL, ctime_ms REAL)
        WITHOUT ROWID;
      CREATE TABLE IF NOT EXISTS hash_cache_metadata (key TEXT PRIMARY KEY, value TEXT NOT NULL);
    `);
    // Added later. The hashes of earlier versions go on to count.
    addColumn(db, 'hash_cache', 'ctime_ms REAL');
    forgetOtherAlgorithms(db, algorithmVersion);
    this.#select = db.prepare(
      'SELECT path, hash, size, mtime_ms AS mtimeMs, ctime_ms AS ctimeMs FROM hash_cache WHERE path = ?',
    );
  }

  lookup(path: string, size: number, mtimeMs: number, ctimeMs = 0): HashLookupResult {
    const record = this.#read(path);
    if (!record) return { status: 'miss', reason: 'new_path' };
    const hasSize = record.size === size;
    const hasTime = record.mtimeMs === mtimeMs;
    if (hasSize && hasTime) {
      const isSame = !ctimeMs || typeof record.ctimeMs !== 'number' || record.ctimeMs === ctimeMs;
      return isSame
        ? { status: 'hit', result: record }
        : { status: 'miss', reason: 'file_replaced', previous: record };
    }
    const reason = hasSize ? 'mtime_changed' : hasTime ? 'size_changed' : 'size_and_mtime_changed';
    return { status: 'miss', reason, previous: record };
  }

  get(path: string, size: number, mtimeMs: number, ctimeMs?: number): HashRecord | undefined {
    const found = this.lookup(path, size, mtimeMs, ctimeMs);
    return found.status === 'hit' ? found.result : undefined;
  }

  /** The files that had one of these contents when they were last read, in the order of the hashes. */
  async findPaths(hashes: readonly string[]): Promise<string[]> {
    const databasePath = this.#databasePath;
    const written =
      databasePath === null ? [] : await askDatabase({ kind: 'findPaths', databasePath, hashes });
    const hashByPath = new Map(written.map(({ path, hash }) => [path, hash]));
    for (const { path, hash } of this.#unwritten.values()) hashByPath.set(path, hash);
    const pathsByHash = Map.groupBy(hashByPath.keys(), (path) => hashByPath.get(path));
    return hashes.flatMap((hash) => pathsByHash.get(hash) ?? []);
  }

  /** Found from now on, and written a little later together with others. */
  set(record: HashRecord): void {
    this.#unwritten.set(record.path, record);
    if (this.#databasePath === null) return;
    this.#toWrite.push(record);
    this.#writing ??= this.#writeSoon(this.#databasePath);
  }

  /** To be called before the database is closed: the last hashes are written at once. */
  async [Symbol.asyncDispose](): Promise<void> {
    this.#closing.abort();
    await this.#writing;
  }

  /** What cannot be written is known until the project is closed. */
  async #writeSoon(databasePath: string): Promise<void> {
    await pause(WRITE_DELAY_MS, this.#closing.signal).catch(() => {});
    while (this.#toWrite.length > 0) {
      const records = this.#toWrite.splice(0, MAX_RECORDS_PER_WRITE);
      try {
        await askDatabase({ kind: 'writeHashes', databasePath, records });
        for (const record of records) {
          if (this.#unwritten.get(record.path) === record) this.#unwritten.delete(record.path);
        }
      } catch (error) {
        errorConsoleLogger.warn(AppError.wrap({ code: ['Hash', 'Store'] }, error));
      }
    }
    this.#writing = undefined;
  }

  #read(path: string): HashRecord | undefined {
    const unwritten = this.#unwritten.get(path);
    if (unwritten) return unwritten;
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
