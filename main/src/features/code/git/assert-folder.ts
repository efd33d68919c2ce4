import { AppError } from '#shared/errors/app-error.ts';
import { userFiles } from '../../../core/user-files/user-files.ts';
import { assertNoForeignServers } from './foreign-servers.ts';

/** How long a result is kept, because checking a large folder takes seconds. */
const CHECKED_FOR_MS = 600_000;
const checked = new Map<string, Promise<void>>();

/** Call this before any program runs in a folder. */
export async function assertFolder(folder: string): Promise<void> {
  try {
    // A program started in a missing folder fails with an error that doesn't name it.
    await userFiles.checkListable(folder);
  } catch (cause) {
    throw new AppError({ code: ['Code', 'FolderMissing'], message: 'The folder is missing', folder, cause });
  }
  // Git would follow such a path, and Windows would sign in there with the user's name and a hash of the password.
  if (process.platform === 'win32') await (checked.get(folder) ?? checkServers(folder));
}

function checkServers(folder: string): Promise<void> {
  const check = assertNoForeignServers(folder);
  checked.set(folder, check);
  const forget = () => checked.delete(folder);
  check.then(() => setTimeout(forget, CHECKED_FOR_MS).unref(), forget);
  return check;
}
