import { constants } from 'node:fs';
import { type FileHandle, open } from 'node:fs/promises';
import { userFiles } from '../../core/user-files/user-files.ts';

/**
 * Opens a file for reading by a real path that has been checked. Fails if a link has taken its place since the check.
 */
export async function openThere(place: string): Promise<FileHandle> {
  const file = await open(place, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0));
  try {
    const opened = await file.stat({ bigint: true });
    const there = await userFiles.lstat(place);
    const isSame = opened.ino === there.inode && opened.dev === there.volumeId;
    if (!isSame || !opened.isFile() || (await userFiles.realpath(place)) !== place)
      throw new Error(`Another file than expected: ${place}`);
    return file;
  } catch (error) {
    await file.close();
    throw error;
  }
}
