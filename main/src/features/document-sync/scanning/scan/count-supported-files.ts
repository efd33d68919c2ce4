/*
 * Scans a folder and counts the entries that validation leaves without an error, so a file that
 * was listed but fails validation is not counted.
 */
import type { FolderScanOptions } from '../contract.ts';
import { FolderScanner } from './scanner.ts';
import { validateScanEntries } from './validate.ts';

/** How many documents of a folder could be synced. */
export async function countSupportedFiles(
  folderPath: string,
  options: Pick<FolderScanOptions, 'include' | 'exclude' | 'supportedExtensions'> = {},
): Promise<number> {
  const { entries } = await new FolderScanner().scan(folderPath, options);
  return validateScanEntries(entries).filter((entry) => !entry.error).length;
}
