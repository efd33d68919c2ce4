import { DatabaseSync } from 'node:sqlite';
import { parentPort } from 'node:worker_threads';

interface Place {
  databasePath: string;
  basePath: string;
}

export interface SnapshotToWrite extends Place {
  kind: 'write';
  /** The files as the parts of one JSON text. */
  entries: Uint8Array[];
  takenAt: number;
  scanMetadata: string;
}

export type SnapshotRequest = SnapshotToWrite | (Place & { kind: 'read' });

export interface StoredSnapshot {
  paths: string[];
  sizes: Float64Array;
  mtimesMs: Float64Array;
  takenAt: number;
  scanMetadata: Record<string, unknown>;
}

interface Row {
  entries: string;
  takenAt: number;
  scanMetadata: string | null;
}

const BUSY_TIMEOUT_MS = 5000;

/** A large folder's snapshot takes longer to write and to read than the main thread may pause. */
parentPort?.on('message', (request: SnapshotRequest) => {
  const db = new DatabaseSync(request.databasePath, { timeout: BUSY_TIMEOUT_MS });
  try {
    parentPort?.postMessage(request.kind === 'write' ? write(db, request) : read(db, request.basePath));
  } finally {
    db.close();
  }
});

function write(db: DatabaseSync, { basePath, entries, takenAt, scanMetadata }: SnapshotToWrite): undefined {
  db.prepare(
    `INSERT OR REPLACE INTO snapshots (base_path, entries, taken_at, scan_metadata)
     VALUES (?, CAST(? AS TEXT), ?, ?)`,
  ).run(basePath, Buffer.concat(entries), takenAt, scanMetadata);
}

function read(db: DatabaseSync, basePath: string): StoredSnapshot | undefined {
  const row = db
    .prepare(
      `SELECT entries, taken_at AS takenAt, scan_metadata AS scanMetadata FROM snapshots WHERE base_path = ?`,
    )
    .get(basePath) as Row | undefined;
  if (!row) return undefined;
  const entries: { path: string; size: number; mtimeMs: number }[] = JSON.parse(row.entries);
  return {
    paths: entries.map(({ path }) => path),
    sizes: Float64Array.from(entries, ({ size }) => size),
    mtimesMs: Float64Array.from(entries, ({ mtimeMs }) => mtimeMs),
    takenAt: row.takenAt,
    scanMetadata: JSON.parse(row.scanMetadata ?? '{}'),
  };
}
