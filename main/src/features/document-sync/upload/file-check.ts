import type { Stats } from 'node:fs';
import { type FileStatus, userFiles } from '../../../core/user-files/user-files.ts';
import type { FolderScanEntry } from '../scanning/contract.ts';

/** The storage takes no larger file. */
export const MAX_UPLOAD_BYTES = 300 * 1024 * 1024;

export type FileProblem = 'changed' | 'empty' | 'too_large' | 'unreadable';

/** The file on the disk can't go as the one that was scanned and hashed. */
export class UnsendableFile extends Error {
  readonly problem: FileProblem;

  constructor(problem: FileProblem, cause?: unknown) {
    super(`File is ${problem}`, { cause });
    this.problem = problem;
  }
}

export async function assertSendable(filePath: string, entry: FolderScanEntry): Promise<FileStatus> {
  const current = await userFiles.stat(filePath).catch((cause) => {
    throw new UnsendableFile('unreadable', cause);
  });
  const problem = checkFileBeforeUpload(entry, current);
  if (problem) throw new UnsendableFile(problem);
  return current;
}

type FileStamp = Pick<Stats, 'size' | 'mtimeMs'>;

function checkFileBeforeUpload(entry: FolderScanEntry, current: FileStamp): FileProblem | undefined {
  if (!isUnchanged(entry, current)) return 'changed';
  if (current.size === 0) return 'empty';
  return current.size > MAX_UPLOAD_BYTES ? 'too_large' : undefined;
}

/** Some ways of asking give the time of the last change without its fraction of a millisecond. */
export function isUnchanged(scanned: FileStamp, current: FileStamp): boolean {
  return current.size === scanned.size && Math.trunc(current.mtimeMs) === Math.trunc(scanned.mtimeMs);
}
