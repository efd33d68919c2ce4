import { AppError } from '#shared/errors/app-error.ts';
import { userFiles } from '../../core/user-files/user-files.ts';
import { assertNoForeignServers } from './git/foreign-servers.ts';

/** A large folder takes seconds. */
const CHECKED_FOR_MS = 600_000;
const checked = new Map<string, Promise<void>>();

/** Comes before everything that works in a folder. */
export async function assertFolder(folder: string): Promise<void> {
  try {
    // Programs started in a missing folder fail with errors that don't name it.
    await userFiles.checkListable(folder);
  } catch (cause) {
    throw new AppError({ code: ['Code', 'FolderMissing'], message: 'The folder is missing', folder, cause });
  }
  // Windows signs in wherever a path leads, with the user's name and a hash of the password.
  if (process.platform === 'win32') await (checked.get(folder) ?? checkServers(folder));
}

function checkServers(folder: string): Promise<void> {
  const check = assertNoForeignServers(folder);
  checked.set(folder, check);
  const forget = () => checked.delete(folder);
  check.then(() => setTimeout(forget, CHECKED_FOR_MS).unref(), forget);
  return check;
}
