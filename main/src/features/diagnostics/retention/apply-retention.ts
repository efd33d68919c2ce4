import { existsSync } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { isWithin } from '../../../core/paths/is-within.ts';
import { diagnosticsStorageLimits } from '../storage-limits.ts';
import { deletePath } from '../store/delete-path.ts';
import { findCandidates, findExpiredBundles, type RetentionPlace } from './retention-candidates.ts';

export interface RetentionOptions extends RetentionPlace {
  baseDir: string;
  softCapBytes?: number;
}

export interface RetentionResult {
  removedPaths: string[];
  failedPaths: string[];
  retainedBytes: number;
  protectedBytes: number;
  /** Still above the size limit after everything deletable was deleted. */
  degraded: boolean;
}

/** Deletes old bundles, then as much as needed to stay below the size limit. */
export async function applyRetention(options: RetentionOptions): Promise<RetentionResult> {
  const { baseDir, protectedPaths, softCapBytes = diagnosticsStorageLimits.directoryMaxBytes } = options;
  const removedPaths: string[] = [];
  const failedPaths: string[] = [];

  /** Answers the number of bytes freed. */
  async function remove(path: string): Promise<number> {
    const bytes = await sizeOf(path);
    const isGone = await deletePath(path);
    (isGone ? removedPaths : failedPaths).push(path);
    return isGone ? bytes : 0;
  }

  for (const path of await findExpiredBundles(options)) await remove(path);

  let total = await sizeOf(baseDir);
  const candidates = total > softCapBytes ? await findCandidates(options) : [];
  for (const { paths } of candidates) {
    if (total <= softCapBytes) break;
    for (const path of paths.filter((path) => existsSync(path))) total -= await remove(path);
  }

  const retainedBytes = await sizeOf(baseDir);
  return {
    removedPaths,
    failedPaths,
    retainedBytes,
    protectedBytes: await sumSizes(protectedPaths.filter((path) => isWithin(baseDir, path))),
    degraded: retainedBytes > softCapBytes,
  };
}

async function sumSizes(paths: readonly string[]): Promise<number> {
  const sizes = await Promise.all(paths.map(sizeOf));
  return sizes.reduce((sum, size) => sum + size, 0);
}

/** The size of a file or directory tree; 0 if it does not exist. */
async function sizeOf(path: string): Promise<number> {
  const stats = await stat(path).catch(() => undefined);
  if (!stats?.isDirectory()) return stats?.size ?? 0;
  const names = await readdir(path).catch(() => []);
  const sizes = await Promise.all(names.map((name) => sizeOf(join(path, name))));
  return sizes.reduce((sum, size) => sum + size, 0);
}
