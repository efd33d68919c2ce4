import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { storeFamily } from '../closed-days/closed-db-processor.ts';
import { type BundleDirectory, listBundleDirectories } from './bundle-directories.ts';
import { isProtected } from './protected-paths.ts';

const DAY_MS = 24 * 60 * 60 * 1000;

const retentionDays = {
  daily: diagnosticsRuntimeLimits.dailyRetentionDays,
  manual: diagnosticsRuntimeLimits.manualRetentionDays,
  failed: diagnosticsRuntimeLimits.failedArchiveRetentionDays,
};

export interface RetentionPlace {
  exportRoot: string;
  dbDir: string;
  now: number;
  protectedPaths: readonly string[];
}

/** Files that can be deleted together. */
export interface RetentionCandidate {
  paths: readonly string[];
  modifiedAt: number;
}

/** Bundles older than the maximum age. */
export async function findExpiredBundles({
  exportRoot,
  now,
  protectedPaths,
}: RetentionPlace): Promise<string[]> {
  const bundles = Object.entries(retentionDays).map(async ([name, days]) => {
    const all = await listBundleDirectories(join(exportRoot, name), now);
    return all.filter(({ modifiedAt }) => now - modifiedAt > days * DAY_MS);
  });
  return (await Promise.all(bundles))
    .flat()
    .map(({ path }) => path)
    .filter((path) => !isProtected(path, protectedPaths));
}

/** What can be deleted to free space, the least important first, such as uploaded bundles. */
export async function findCandidates(place: RetentionPlace): Promise<RetentionCandidate[]> {
  const { exportRoot, now, protectedPaths } = place;
  const [daily, manual, failed] = await Promise.all(
    ['daily', 'manual', 'failed'].map((name) => listBundleDirectories(join(exportRoot, name), now)),
  );
  const bundles = [...(daily ?? []), ...(manual ?? [])];
  const inState = (wanted: BundleDirectory['state']) => bundles.filter(({ state }) => state === wanted);
  const groups = [
    inState('uploaded').map(toCandidate),
    [...(failed ?? []), ...inState('partial')].map(toCandidate),
    await findClosedStores(place),
    inState('waiting').map(toCandidate),
  ];
  return groups
    .flatMap((group) => group.sort((a, b) => a.modifiedAt - b.modifiedAt))
    .filter(({ paths }) => !paths.some((path) => isProtected(path, protectedPaths)));
}

function toCandidate({ path, modifiedAt }: BundleDirectory): RetentionCandidate {
  return { paths: [path], modifiedAt };
}

async function findClosedStores({ dbDir }: RetentionPlace): Promise<RetentionCandidate[]> {
  const names = (await readdir(dbDir).catch(() => [])).filter((name) => name.endsWith('.db'));
  const stores = names.map(async (name) => {
    const path = join(dbDir, name);
    const stats = await stat(path).catch(() => undefined);
    return stats ? [{ paths: storeFamily(path), modifiedAt: stats.mtimeMs }] : [];
  });
  return (await Promise.all(stores)).flat();
}
