import type { DatabaseSync } from 'node:sqlite';
import { TimeSlices } from '#shared/async/time-slices.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { errorConsoleLogger } from '#shared/log/error-console-logger.ts';
import { addColumn } from '../../../../core/db/add-column.ts';
import { askDatabase } from '../database/ask-database.ts';
import type { StoredSnapshot } from '../database/database-worker.ts';
import type { FolderSnapshot, SnapshotEntry } from './snapshot.ts';

const ENTRIES_PER_PART = 1000;
/** Change times are known again when they are needed: every file is looked up after a start. */
const STORED_FIELDS: (keyof SnapshotEntry)[] = ['path', 'size', 'mtimeMs'];

/**
 * Keeps the latest snapshot of a project's folder over restarts. While the project is open its memory
 * counts: a snapshot that cannot be written or read costs a closer look next time, and stops nothing.
 */
export class SnapshotStore {
  /** Null for one in memory. */
  readonly #databasePath: string | null;
  readonly #latest = new Map<string, FolderSnapshot | undefined>();

  constructor(db: DatabaseSync) {
    this.#databasePath = db.location();
    db.exec(`CREATE TABLE IF NOT EXISTS snapshots
      (base_path TEXT PRIMARY KEY, entries TEXT NOT NULL, taken_at INTEGER NOT NULL, scan_metadata TEXT)`);
    addColumn(db, 'snapshots', 'scan_metadata TEXT');
  }

  /** Until the project is closed. */
  remember(snapshot: FolderSnapshot): void {
    this.#latest.set(snapshot.basePath, snapshot);
  }

  async save(snapshot: FolderSnapshot): Promise<void> {
    const { basePath, takenAt, scanScopeKey, deferredScopes } = snapshot;
    this.remember(snapshot);
    if (this.#databasePath === null) return;
    try {
      await askDatabase({
        kind: 'writeSnapshot',
        databasePath: this.#databasePath,
        basePath,
        entries: await toJsonParts(snapshot.entries.values()),
        takenAt,
        scanMetadata: JSON.stringify({ scanScopeKey, deferredScopes }),
      });
    } catch (error) {
      errorConsoleLogger.warn(AppError.wrap({ code: ['SnapshotStore', 'Save'], basePath }, error));
    }
  }

  async getLatest(basePath: string): Promise<FolderSnapshot | undefined> {
    if (!this.#latest.has(basePath)) this.#latest.set(basePath, await this.#read(basePath));
    return this.#latest.get(basePath);
  }

  async #read(basePath: string): Promise<FolderSnapshot | undefined> {
    if (this.#databasePath === null) return undefined;
    try {
      const stored = await askDatabase({ kind: 'readSnapshot', databasePath: this.#databasePath, basePath });
      return stored && (await toSnapshot(basePath, stored));
    } catch (error) {
      errorConsoleLogger.warn(AppError.wrap({ code: ['SnapshotStore', 'GetLatest'], basePath }, error));
      return undefined;
    }
  }
}

/** One JSON text, in parts that are made one after the other. */
async function toJsonParts(entries: Iterable<SnapshotEntry>): Promise<Uint8Array[]> {
  const parts = [Buffer.from('[')];
  const slices = new TimeSlices();
  let waiting: SnapshotEntry[] = [];
  const addPart = () => {
    const separator = parts.length > 1 && waiting.length > 0 ? ',' : '';
    parts.push(Buffer.from(separator + JSON.stringify(waiting, STORED_FIELDS).slice(1, -1)));
    waiting = [];
  };
  for (const entry of entries) {
    waiting.push(entry);
    if (waiting.length < ENTRIES_PER_PART) continue;
    addPart();
    if (slices.isOver) await slices.next();
  }
  addPart();
  return [...parts, Buffer.from(']')];
}

async function toSnapshot(basePath: string, stored: StoredSnapshot): Promise<FolderSnapshot> {
  const { paths, sizes, mtimesMs, takenAt, scanMetadata } = stored;
  const entries = new Map<string, SnapshotEntry>();
  const slices = new TimeSlices();
  for (const [index, path] of paths.entries()) {
    if (slices.isOver) await slices.next();
    entries.set(path, { path, size: sizes[index] ?? 0, mtimeMs: mtimesMs[index] ?? 0 });
  }
  return { basePath, entries, takenAt, ...scanMetadata };
}
