import { resolve } from 'node:path';
import { AppError } from '#shared/errors/app-error.ts';
import { isWithin } from '../../core/paths/is-within.ts';
import { userFiles } from '../../core/user-files/user-files.ts';
import { openThere } from './open-there.ts';

/** In bytes. Longer texts are cut. */
const MOST_SHOWN = 2_000_000;

/** The text of a file in the folder, wherever links lead. Fails for files that are no text. */
export async function readFolderFile(folder: string, path: string): Promise<string> {
  const unreadable = (cause?: unknown) =>
    new AppError({ code: ['Code', 'FileUnreadable'], message: 'No text of this folder', file: path, cause });
  const named = resolve(folder, path);
  // Looking at a path on another server could sign in there.
  if (!isWithin(folder, named)) throw unreadable();
  try {
    const place = await userFiles.realpath(named);
    if (!isWithin(await userFiles.realpath(folder), place)) throw unreadable();
    await using file = await openThere(place);
    const { bytesRead, buffer } = await file.read(Buffer.alloc(MOST_SHOWN));
    const bytes = buffer.subarray(0, bytesRead);
    if (bytes.includes(0)) throw unreadable();
    return bytes.toString('utf8');
  } catch (error) {
    throw error instanceof AppError ? error : unreadable(error);
  }
}
