import { dirname, join } from 'node:path';
import { userFiles } from '../../../core/user-files/user-files.ts';

/**
 * Tells a folder from all others of its drive. The number alone would not do: systems give that of a deleted folder
 * to the next one. Undefined where the drive keeps no time of creation, or the folder is gone.
 */
export async function markOf(folderPath: string): Promise<string | undefined> {
  try {
    const { kind, inode, birthtimeMs } = await userFiles.stat(folderPath);
    return kind === 'folder' && inode !== 0n && birthtimeMs > 0 ? `${inode}:${birthtimeMs}` : undefined;
  } catch {
    return undefined;
  }
}

/** Looks for a folder that is no longer called as it was, among those beside its former place. */
export async function findRenamedFolder(formerPath: string, mark: string): Promise<string | undefined> {
  const parent = dirname(formerPath);
  const entries = await userFiles.readFolder(parent).catch(() => []);
  for (const { name, kind } of entries) {
    const folderPath = join(parent, name);
    if (kind === 'folder' && (await markOf(folderPath)) === mark) return folderPath;
  }
  return undefined;
}
