import { TimeSlices } from '#shared/async/time-slices.ts';
import type { FolderScanEntry } from '../scanning/contract.ts';
import { toFileTreeEntry } from './tree-entry.ts';

/** What the pages show of each path, to detect changes. It is empty for files without any remarks. */
export type TreeSignature = ReadonlyMap<string, string>;

export async function signTree(
  entries: readonly FolderScanEntry[],
  unsupportedPaths: readonly string[],
): Promise<TreeSignature> {
  const signature = new Map<string, string>();
  const slices = new TimeSlices();
  for (const entry of entries) {
    if (slices.isOver) await slices.next();
    const isPlain = !entry.kind && !entry.error && !entry.deferred && !entry.deferredError;
    signature.set(entry.path, isPlain ? '' : JSON.stringify(toFileTreeEntry(entry)));
  }
  for (const path of unsupportedPaths) {
    if (slices.isOver) await slices.next();
    signature.set(path, 'unsupported');
  }
  return signature;
}

export function isSameTree(a: TreeSignature, b: TreeSignature): boolean {
  if (a.size !== b.size) return false;
  for (const [path, fields] of a) if (b.get(path) !== fields) return false;
  return true;
}
