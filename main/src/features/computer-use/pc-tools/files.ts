import { type FileStatus, userFiles } from '../../../core/user-files/user-files.ts';

const PART_BYTES = 16 * 1024 * 1024;

/** Undefined if there is no such file or folder. Other errors are thrown, so that nothing is overwritten by mistake. */
export async function statusOf(path: string): Promise<FileStatus | undefined> {
  try {
    return await userFiles.stat(path);
  } catch (error) {
    if (['ENOENT', 'ENOTDIR'].includes((error as NodeJS.ErrnoException).code ?? '')) return undefined;
    throw error;
  }
}

export async function isFolder(path: string): Promise<boolean> {
  return (await statusOf(path))?.kind === 'folder';
}

/** Reads a file in parts, because a large one on a slow drive would exceed the time limit of a single call. */
export async function* readParts(path: string): AsyncGenerator<Uint8Array> {
  let position = 0;
  for (;;) {
    const { bytes } = await userFiles.readPart(path, position, PART_BYTES);
    if (bytes.length === 0) return;
    yield bytes;
    position += bytes.length;
  }
}
