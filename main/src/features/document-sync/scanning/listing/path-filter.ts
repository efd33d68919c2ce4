import path from 'node:path';
import type { FolderScanOptions } from '../contract.ts';
import { createExclusionTest } from './exclusion.ts';
import { toGlobPath } from './folder-listing.ts';
import { createGlobTest, type PathTest } from './globs.ts';

/** Whether a scan with these rules would come to a path: neither it nor a folder above it is excluded. */
export function createPathFilter({
  include = [],
  exclude = [],
}: Pick<FolderScanOptions, 'include' | 'exclude'>): (filePath: string) => boolean {
  const isExcluded = createExclusionTest(exclude);
  const isIncluded = include.length > 0 ? createGlobTest(include) : () => true;
  const passes = (test: PathTest, part: string) => test(toGlobPath(part), path.basename(part));
  return (filePath) =>
    passes(isIncluded, filePath) && !withAncestors(filePath).some((part) => passes(isExcluded, part));
}

/** The path and the folders above it, from the top down; none for the scanned folder itself. */
export function withAncestors(filePath: string): string[] {
  const parts = filePath.split(path.sep).filter(Boolean);
  return parts.map((_, index) => parts.slice(0, index + 1).join(path.sep));
}
