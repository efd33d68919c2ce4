import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { getShellFolder } from '../environment/folders.ts';

export interface SessionProfile {
  /** In the shell's folder; the main profile if undefined. */
  folder?: string;
}

/** The first persistent session that the application has created. */
let firstNamed: string | undefined;

export function noteSession(partition: string): void {
  if (partition.startsWith('persist:')) firstNamed ??= partition;
}

/**
 * The browser profile that stores a persistent session; undefined for others. The first persistent session
 * uses the main profile, which is started before the application creates any session; without one the default
 * session does. Every other persistent session has a browser of its own.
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
