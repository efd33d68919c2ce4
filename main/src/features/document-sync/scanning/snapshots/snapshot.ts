import { TimeSlices } from '#shared/async/time-slices.ts';
import type { FileStamp } from '../../../../core/user-files/is-same-file.ts';
import type { FolderScanEntry } from '../contract.ts';

export interface SnapshotEntry extends FileStamp {
  readonly path: string;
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
    const { path, size, mtimeMs, ctimeMs, error, deferred } = entry;
    if (!error) entries.set(path, deferred ? { path, size, mtimeMs, ctimeMs } : entry);
  }
  return { basePath, entries, takenAt: Date.now() };
}
