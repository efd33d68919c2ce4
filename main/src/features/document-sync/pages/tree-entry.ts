import type { FileTreeEntry } from '#shared/ipc/namespaces/doc-sync.ts';
import { extensionOf } from '../log/values.ts';
import type { FolderScanEntry, ScanEntryError } from '../scanning/contract.ts';

const MIB = 1024 * 1024;

/** The entry as the pages show it. */
export function toFileTreeEntry({
  path,
  kind,
  deferred,
  error,
  deferredError,
}: FolderScanEntry): FileTreeEntry {
  const shownError = error ?? deferredError;
  return {
    path,
    isFolder: kind === 'directory' || extensionOf(path) === '',
    ...(deferred && { deferred }),
    ...(shownError && { errorKey: shownError.code, errorParams: toParams(shownError) }),
  };
}

/** What the texts of the file states have places for. */
function toParams({ code, sizeBytes, maxSizeBytes, systemCode }: ScanEntryError): Record<string, string> {
  switch (code) {
    case 'FileSizeLimitExceeded':
      return {
        SIZE_IN_MB: (Number(sizeBytes) / MIB).toFixed(2),
        MAX_SIZE_MB: `${Math.floor(Number(maxSizeBytes) / MIB)}`,
      };
    case 'StatFailed':
      return { code: `${systemCode ?? code}` };
    default:
      return {};
  }
}
