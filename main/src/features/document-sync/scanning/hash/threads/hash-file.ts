import { createHash } from 'node:crypto';
import { closeSync, fstatSync, readSync, type Stats } from 'node:fs';
import { messageOf } from '#shared/errors/describe-error.ts';
import { openWithoutWaiting } from '../../../../../core/user-files/open-without-waiting.ts';
import { isInCloudOnly } from '../../is-in-cloud-only.ts';

/** A file as the scan found it. */
export interface FileToHash {
  /** Absolute. */
  path: string;
  size: number;
  mtimeMs: number;
}

export type FileHash =
  /** With the file's change time once it had been read: on some drives reading changes that. */
  | { kind: 'Ok'; hash: string; ctimeMs: number }
  | {
      kind: 'StatFailed' | 'StatSizeMismatch' | 'StatMtimeMismatch' | 'BytesReadMismatch' | 'ComputeError';
      message: string;
      /** The operating system's own code. */
      systemCode?: string;
    };

const MISSING = ['ENOENT', 'ENOTDIR'];
const buffer = Buffer.allocUnsafeSlow(1024 * 1024);

export interface HashingEvents {
  onProgress?(): void;
  /** The content has to be downloaded first, which may take long. */
  onFetch?(): void;
}

/**
 * The hash of a file's content, with synchronous calls. It counts only when the file stays what the scan
 * found from the first byte to the last; otherwise the hash would be kept for a content that it isn't of.
 */
export function hashFile(algorithm: string, file: FileToHash, events: HashingEvents = {}): FileHash {
  try {
    const descriptor = openWithoutWaiting(file.path);
    try {
      return findChange(fstatSync(descriptor), file) ?? hashContent(algorithm, descriptor, file, events);
    } finally {
      closeSync(descriptor);
    }
  } catch (error) {
    const { code: systemCode } = error as NodeJS.ErrnoException;
    const kind = systemCode && MISSING.includes(systemCode) ? 'StatFailed' : 'ComputeError';
    return { kind, message: messageOf(error), ...(systemCode && { systemCode }) };
  }
}

function hashContent(
  algorithm: string,
  descriptor: number,
  file: FileToHash,
  { onProgress, onFetch }: HashingEvents,
): FileHash {
  if (isInCloudOnly(fstatSync(descriptor))) onFetch?.();
  const hash = createHash(algorithm);
  let bytesRead = 0;
  while (bytesRead < file.size) {
    const length = readSync(descriptor, buffer, 0, Math.min(buffer.length, file.size - bytesRead), null);
    if (length === 0) break;
    hash.update(buffer.subarray(0, length));
    bytesRead += length;
    onProgress?.();
  }
  if (bytesRead !== file.size) {
    return { kind: 'BytesReadMismatch', message: `Read ${bytesRead} bytes instead of ${file.size}` };
  }
  const status = fstatSync(descriptor);
  return findChange(status, file) ?? { kind: 'Ok', hash: hash.digest('hex'), ctimeMs: status.ctimeMs };
}

function findChange({ size, mtimeMs }: Stats, file: FileToHash): FileHash | undefined {
  if (size !== file.size) {
    return { kind: 'StatSizeMismatch', message: `The size is ${size} instead of ${file.size}` };
  }
  if (mtimeMs === file.mtimeMs) return undefined;
  return { kind: 'StatMtimeMismatch', message: `Modified at ${mtimeMs} instead of ${file.mtimeMs}` };
}
