import { existsSync } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { MANIFEST_FILE, UPLOADED_MARKER } from '../export/bundle-files.ts';
import { diagnosticsStorageLimits } from '../storage-limits.ts';

export interface BundleDirectory {
  path: string;
  modifiedAt: number;
  /** `partial`: the export was interrupted; `waiting`: not uploaded yet. */
  state: 'uploaded' | 'partial' | 'waiting';
}

/** The bundles in a directory; empty if it does not exist. */
export async function listBundleDirectories(parent: string, now: number): Promise<BundleDirectory[]> {
  const entries = await readdir(parent, { withFileTypes: true }).catch(() => []);
  const bundles = entries
    .filter((entry) => entry.isDirectory())
    .map(async ({ name }): Promise<BundleDirectory[]> => {
      const path = join(parent, name);
      const stats = await stat(path).catch(() => undefined);
      return stats ? [{ path, modifiedAt: stats.mtimeMs, state: stateOf(path, now - stats.mtimeMs) }] : [];
    });
  return (await Promise.all(bundles)).flat();
}

function stateOf(path: string, ageMs: number): BundleDirectory['state'] {
  if (existsSync(join(path, UPLOADED_MARKER))) return 'uploaded';
  const isPartial =
    !existsSync(join(path, MANIFEST_FILE)) && ageMs > diagnosticsStorageLimits.partialExportGraceMs;
  return isPartial ? 'partial' : 'waiting';
}
