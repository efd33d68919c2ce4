import { existsSync } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';

const EXPORTING = '.exporting';
const DONE = '.done';

/** Suffixes of the marker files. */
export const markerSuffixes = [EXPORTING, DONE] as const;

/** The recorded state of an earlier export attempt. */
export interface ExportMarker {
  /** `unknown` if the marker can't be read. */
  state: 'running' | 'failed' | 'unknown';
  attempts: number;
  startedAt: number;
}

export function exportingPath(dbPath: string): string {
  return dbPath + EXPORTING;
}

export function donePath(dbPath: string): string {
  return dbPath + DONE;
}

export async function readExportMarker(dbPath: string): Promise<ExportMarker | undefined> {
  if (!existsSync(exportingPath(dbPath))) return undefined;
  try {
    const marker = JSON.parse(await readFile(exportingPath(dbPath), 'utf8'));
    if ((marker.state === 'running' || marker.state === 'failed') && typeof marker.attempts === 'number') {
      const startedAt = typeof marker.startedAt === 'number' ? marker.startedAt : 0;
      return { state: marker.state, attempts: marker.attempts, startedAt };
    }
  } catch {
    // An unreadable marker still means that an attempt was made.
  }
  return { state: 'unknown', attempts: 0, startedAt: 0 };
}

export async function writeExportMarker(dbPath: string, marker: ExportMarker): Promise<boolean> {
  return writeMarker(exportingPath(dbPath), JSON.stringify(marker));
}

export async function writeDoneMarker(dbPath: string, now: number): Promise<boolean> {
  return writeMarker(donePath(dbPath), String(now));
}

async function writeMarker(path: string, text: string): Promise<boolean> {
  try {
    await writeFile(path, text);
    return true;
  } catch {
    return false;
  }
}
