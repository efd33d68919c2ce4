import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { getShellFolder } from '../environment/folders.ts';

export interface SessionProfile {
  /** In the shell's folder; the main profile without one. */
  folder?: string;
}

/** The persistent session that the application named first. */
let firstNamed: string | undefined;

export function noteSession(partition: string): void {
  if (partition.startsWith('persist:')) firstNamed ??= partition;
}

/**
 * In which of the browser's profiles a session outlives the process; undefined for one that doesn't. The main
 * profile is there before the application names its sessions. It stays with the first persistent one for good, or
 * with the default session where none is named; each other one that persists has a browser of its own.
 */
export function profileOf(partition: string): SessionProfile | undefined {
  if (partition === mainPartition(partition)) return {};
  if (!partition.startsWith('persist:')) return undefined;
  return { folder: path.join('partitions', encodeURIComponent(partition.replace('persist:', ''))) };
}

function mainPartition(asking: string): string {
  const file = path.join(getShellFolder(), 'main-partition');
  try {
    return readFileSync(file, 'utf8');
  } catch {
    if (firstNamed === undefined && asking !== '') return '';
    const partition = firstNamed ?? '';
    mkdirSync(getShellFolder(), { recursive: true });
    writeFileSync(file, partition);
    return partition;
  }
}
