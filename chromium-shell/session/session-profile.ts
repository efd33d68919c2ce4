import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { createPageKey } from '../browser/page-origins.ts';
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

/**
 * The main profile keeps the secret of its pages, because Chromium caches what it has loaded and compiled by the
 * address. Other programs of the user could read the profile as well.
 */
export function pageKeyOf(partition: string): string {
  const profile = profileOf(partition);
  if (!profile || profile.folder) return createPageKey();
  const file = path.join(getShellFolder(), 'page-key');
  const kept = existsSync(file) ? readFileSync(file, 'utf8') : '';
  if (/^[\da-f]{32}$/.test(kept)) return kept;
  const key = createPageKey();
  mkdirSync(getShellFolder(), { recursive: true });
  writeFileSync(file, key, { mode: 0o600 });
  return key;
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
