/*
 * Gives empty and oversized files an error, in a new list of the same length and order, and leaves
 * the entries passed in untouched.
 */
import type { FolderScanEntry, ScanEntryError } from '../contract.ts';

const MIB = 1024 * 1024;

export interface ScanLimits {
  maxFileSizeBytes: number;
}

const defaultLimits: ScanLimits = { maxFileSizeBytes: 300 * MIB };

/** Marks the files that the service would not take. */
export function validateScanEntries(
  entries: readonly FolderScanEntry[],
  limits: ScanLimits = defaultLimits,
): FolderScanEntry[] {
  return entries.map((entry) => {
    // An existing error wins: unreadable entries have size 0 and would otherwise be called empty.
    const error = entry.error ? undefined : findError(entry.size, limits);
    return error ? { ...entry, error } : entry;
  });
}

function findError(sizeBytes: number, { maxFileSizeBytes }: ScanLimits): ScanEntryError | undefined {
  if (sizeBytes === 0) return { code: 'EmptyFile' };
  // The limit itself is still allowed: 314572800 bytes pass by default, 314572801 don't.
  if (sizeBytes <= maxFileSizeBytes) return undefined;
  return { code: 'FileSizeLimitExceeded', sizeBytes, maxSizeBytes: maxFileSizeBytes };
}
