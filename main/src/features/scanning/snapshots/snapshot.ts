import { TimeSlices } from '#shared/async/time-slices.ts';
import type { FolderScanEntry } from '../contract.ts';

export interface SnapshotEntry {
  readonly path: string;
  readonly size: number;
  readonly mtimeMs: number;
}

/** The files of a folder as the last scan that counted found them. */
export interface FolderSnapshot {
  readonly basePath: string;
  /** By path. */
  readonly entries: ReadonlyMap<string, SnapshotEntry>;
  readonly takenAt: number;
  /** Tells what the scan was asked for. */
  readonly scanScopeKey?: string;
  /** Keys of folders that could not be read; their files are those of an earlier scan. */
  readonly deferredScopes?: readonly string[];
}

export async function buildSnapshot(
  basePath: string,
  scanned: readonly FolderScanEntry[],
): Promise<FolderSnapshot> {
  const entries = new Map<string, SnapshotEntry>();
  const slices = new TimeSlices();
  for (const entry of scanned) {
    if (slices.isOver) await slices.next();
    const { path, size, mtimeMs, error, deferred } = entry;
    if (!error) entries.set(path, deferred ? { path, size, mtimeMs } : entry);
  }
  return { basePath, entries, takenAt: Date.now() };
}
