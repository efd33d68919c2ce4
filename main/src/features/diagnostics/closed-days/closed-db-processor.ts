import { existsSync } from 'node:fs';
import { diagnosticsStorageLimits } from '../storage-limits.ts';
import { deletePath, deletePaths } from '../store/delete-path.ts';
import { type ClosedDb, dbFileBytes, sqliteCompanions } from '../store/store-files.ts';
import {
  donePath,
  exportingPath,
  markerSuffixes,
  readExportMarker,
  writeDoneMarker,
  writeExportMarker,
} from './export-marker.ts';
import { type OversizedDbSummary, summarizeOversizedDb } from './oversize-summary.ts';

export type ClosedDbOutcome =
  | { kind: 'skipped' | 'deletedAfterDone' | 'exported' }
  | { kind: 'discarded'; reason: 'previous_attempt_crashed' | 'attempts_exhausted' | 'marker_write_failed' }
  | { kind: 'summarized'; summary: OversizedDbSummary }
  | { kind: 'failed'; attempts: number; error: unknown };

export interface ClosedDbResult {
  outcome: ClosedDbOutcome;
  fileBytes: number;
  deleted: boolean;
}

export interface ClosedDbProcessorOptions {
  exportAndUpload: (closed: ClosedDb) => Promise<void>;
  /** Whether events are currently written to this store. */
  isOpen: (dbPath: string) => boolean;
  now: () => number;
}

/**
 * Exports the store of a past day, or only a summary if it is too large, and deletes it. Marker files record
 * failed attempts, so that no store is retried for ever.
 */
export function createClosedDbProcessor({ exportAndUpload, isOpen, now }: ClosedDbProcessorOptions) {
  const inProgress = new Set<string>();

  async function process(closed: ClosedDb): Promise<ClosedDbResult> {
    const { dbPath } = closed;
    const fileBytes = dbFileBytes(dbPath);
    if (inProgress.has(dbPath))
      return { outcome: { kind: 'skipped' }, fileBytes, deleted: !existsSync(dbPath) };
    inProgress.add(dbPath);
    try {
      const outcome = await bringToEnd(closed);
      return { outcome, fileBytes, deleted: !existsSync(dbPath) };
    } finally {
      inProgress.delete(dbPath);
    }
  }

  async function bringToEnd(closed: ClosedDb): Promise<ClosedDbOutcome> {
    const { dbPath } = closed;
    if (existsSync(donePath(dbPath))) {
      await finish(dbPath);
      return { kind: 'deletedAfterDone' };
    }
    const marker = await readExportMarker(dbPath);
    if (marker && marker.state !== 'failed') return discard(dbPath, 'previous_attempt_crashed');
    const attempts = (marker?.attempts ?? 0) + 1;
    if (attempts > diagnosticsStorageLimits.closedDbMaxAttempts) return discard(dbPath, 'attempts_exhausted');
    if (!(await writeExportMarker(dbPath, { state: 'running', attempts, startedAt: now() }))) {
      return discard(dbPath, 'marker_write_failed');
    }
    try {
      const outcome = await exportOrSummarize(closed);
      await finish(dbPath);
      return outcome;
    } catch (error) {
      await writeExportMarker(dbPath, { state: 'failed', attempts, startedAt: now() });
      return { kind: 'failed', attempts, error };
    }
  }

  async function exportOrSummarize(closed: ClosedDb): Promise<ClosedDbOutcome> {
    if (dbFileBytes(closed.dbPath) > diagnosticsStorageLimits.closedDbExportMaxBytes) {
      return { kind: 'summarized', summary: await summarizeOversizedDb(closed.dbPath, { now }) };
    }
    await exportAndUpload(closed);
    return { kind: 'exported' };
  }

  async function finish(dbPath: string): Promise<void> {
    if (isOpen(dbPath)) {
      // The clock was set back to this day: its store is exported again when the day ends.
      await deletePath(exportingPath(dbPath));
      return;
    }
    const isGone = await deleteStore(dbPath);
    // Write the new marker before deleting the old one, so that an attempt is always recorded.
    if (isGone) await deleteMarkers(dbPath);
    else if (await writeDoneMarker(dbPath, now())) await deletePath(exportingPath(dbPath));
  }

  return {
    process,
    /** All files of stores that are being processed. */
    processingPaths(): string[] {
      return [...inProgress].flatMap(storeFamily);
    },
  };
}

/** A store and the files that may exist next to it. */
export function storeFamily(dbPath: string): string[] {
  return ['', ...sqliteCompanions, ...markerSuffixes].map((suffix) => dbPath + suffix);
}

async function discard(
  dbPath: string,
  reason: Extract<ClosedDbOutcome, { kind: 'discarded' }>['reason'],
): Promise<ClosedDbOutcome> {
  if (await deleteStore(dbPath)) await deleteMarkers(dbPath);
  return { kind: 'discarded', reason };
}

function deleteStore(dbPath: string): Promise<boolean> {
  return deletePaths(['', ...sqliteCompanions].map((suffix) => dbPath + suffix));
}

function deleteMarkers(dbPath: string): Promise<boolean> {
  return deletePaths(markerSuffixes.map((suffix) => dbPath + suffix));
}
