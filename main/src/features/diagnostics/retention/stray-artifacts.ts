import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { markerSuffixes } from '../closed-days/export-marker.ts';
import { deletePath } from '../store/delete-path.ts';
import { sqliteCompanions } from '../store/store-files.ts';
import { listBundleDirectories } from './bundle-directories.ts';
import { isProtected } from './protected-paths.ts';

export interface StrayArtifactsOptions {
  dbDir: string;
  exportRoot: string;
  protectedPaths: readonly string[];
  now: number;
}

/** Deletes leftovers: files without a store, and interrupted exports. */
export async function removeStrayArtifacts({
  dbDir,
  exportRoot,
  protectedPaths,
  now,
}: StrayArtifactsOptions) {
  const strays = [...(await findOrphans(dbDir)), ...(await findPartialBundles(exportRoot, now))];
  const deletions = strays.filter((path) => !isProtected(path, protectedPaths)).map(deletePath);
  const removed = (await Promise.all(deletions)).filter(Boolean).length;
  return { removed, failed: deletions.length - removed };
}

async function findOrphans(dbDir: string): Promise<string[]> {
  const entries = await readdir(dbDir, { withFileTypes: true });
  return entries.flatMap((entry) => {
    const path = join(dbDir, entry.name);
    const suffix = [...sqliteCompanions, ...markerSuffixes].find((suffix) => entry.name.endsWith(suffix));
    return entry.isFile() && suffix && !existsSync(path.slice(0, -suffix.length)) ? [path] : [];
  });
}

async function findPartialBundles(exportRoot: string, now: number): Promise<string[]> {
  const bundles = await Promise.all(
    ['daily', 'manual'].map((kind) => listBundleDirectories(join(exportRoot, kind), now)),
  );
  return bundles.flat().flatMap(({ path, state }) => (state === 'partial' ? [path] : []));
}
