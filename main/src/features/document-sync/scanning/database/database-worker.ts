import { DatabaseSync } from 'node:sqlite';
import { parentPort } from 'node:worker_threads';
import type { HashRecord } from '../contract.ts';

export type DatabaseRequest = { databasePath: string } & (
  | { kind: 'writeHashes'; records: readonly HashRecord[] }
  | ({ kind: 'writeSnapshot' } & SnapshotToWrite)
  | { kind: 'readSnapshot'; basePath: string }
  | { kind: 'findPaths'; hashes: readonly string[] }
);

export interface DatabaseAnswers {
  writeHashes: undefined;
  writeSnapshot: undefined;
  readSnapshot: StoredSnapshot | undefined;
  findPaths: PathWithHash[];
}

export interface PathWithHash {
  path: string;
  hash: string;
}

export interface SnapshotToWrite {
  basePath: string;
  /** The files as the parts of one JSON text. */
  entries: Uint8Array[];
  takenAt: number;
  scanMetadata: string;
}

export interface StoredSnapshot {
  paths: string[];
  sizes: Float64Array;
  mtimesMs: Float64Array;
  takenAt: number;
  scanMetadata: Record<string, unknown>;
}

interface SnapshotRow {
  entries: string;
  takenAt: number;
  scanMetadata: string | null;
}

const BUSY_TIMEOUT_MS = 5000;

/** What takes longer with a project's database than the main thread may pause, such as waiting for the disk. */
parentPort?.on('message', (request: DatabaseRequest) => parentPort?.postMessage(answer(request)));

/** The file is closed again before anybody hears the answer: until then Windows would neither move nor remove it. */
function answer(request: DatabaseRequest): DatabaseAnswers[DatabaseRequest['kind']] {
  using db = new DatabaseSync(request.databasePath, { timeout: BUSY_TIMEOUT_MS });
  switch (request.kind) {
    case 'writeHashes':
      return writeHashes(db, request.records);
    case 'writeSnapshot':
      return writeSnapshot(db, request);
    case 'readSnapshot':
      return readSnapshot(db, request.basePath);
    case 'findPaths':
      return findPaths(db, request.hashes);
  }
}

function writeHashes(db: DatabaseSync, records: readonly HashRecord[]): undefined {
  const insert = db.prepare(
    'INSERT OR REPLACE INTO hash_cache (path, hash, size, mtime_ms, ctime_ms) VALUES (?, ?, ?, ?, ?)',
  );
  db.exec('BEGIN IMMEDIATE');
  for (const { path, hash, size, mtimeMs, ctimeMs = null } of records) {
    insert.run(path, hash, size, mtimeMs, ctimeMs);
  }
  db.exec('COMMIT');
}

function writeSnapshot(
  db: DatabaseSync,
  { basePath, entries, takenAt, scanMetadata }: SnapshotToWrite,
): undefined {
  db.prepare(
    `INSERT OR REPLACE INTO snapshots (base_path, entries, taken_at, scan_metadata)
     VALUES (?, CAST(? AS TEXT), ?, ?)`,
  ).run(basePath, Buffer.concat(entries), takenAt, scanMetadata);
}

function findPaths(db: DatabaseSync, hashes: readonly string[]): PathWithHash[] {
  const select = db.prepare(
    'SELECT path, hash FROM hash_cache WHERE hash IN (SELECT value FROM json_each(?))',
  );
  return select.all(JSON.stringify(hashes)) as unknown as PathWithHash[];
}

function readSnapshot(db: DatabaseSync, basePath: string): StoredSnapshot | undefined {
  const row = db
    .prepare(
      `SELECT entries, taken_at AS takenAt, scan_metadata AS scanMetadata FROM snapshots WHERE base_path = ?`,
    )
    .get(basePath) as SnapshotRow | undefined;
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
