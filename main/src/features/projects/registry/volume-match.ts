import { posix, win32 } from 'node:path';
import { userFiles } from '../../../core/user-files/user-files.ts';

/** A stored folder with the same inode as the opened one. */
export interface ProjectRow {
  projectId: number;
  folderPath: string;
  /** Null in rows of earlier versions. */
  volumeId: string | null;
}

/** Answers the volume id of a path; rejects if the path can't be read. */
export type ReadVolumeId = (path: string) => Promise<string>;

const readVolumeId: ReadVolumeId = async (path) => String((await userFiles.stat(path)).volumeId);

/** Inodes are only unique within a volume, so the volume has to match as well. */
export async function matchProjectRow<Row extends ProjectRow>(
  rows: readonly Row[],
  folderPath: string,
  volumeId: string | null,
): Promise<Row | null> {
  const sameVolume = volumeId !== null && rows.find((row) => row.volumeId === volumeId);
  if (sameVolume) return sameVolume;
  for (const row of rows) {
    if (row.volumeId === null && (await isSameVolumePath(row.folderPath, folderPath, volumeId))) return row;
  }
  return null;
}

/** For rows without a volume id: whether the stored path is on the same volume. */
export async function isSameVolumePath(
  storedPath: string,
  folderPath: string,
  volumeId: string | null,
  volumeIdOf: ReadVolumeId = readVolumeId,
): Promise<boolean> {
  const [storedRoot, root] = [windowsRoot(storedPath), windowsRoot(folderPath)];
  if (storedRoot || root) return storedRoot === root;
  if (volumeId === null || !posix.isAbsolute(storedPath) || !posix.isAbsolute(folderPath)) return false;
  try {
    return (await volumeIdOf(storedPath)) === volumeId;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') return false;
  }
  return isOnMountedVolume(storedPath, folderPath, volumeId, volumeIdOf);
}

/** If the stored folder no longer exists, the mount points of macOS are compared. */
async function isOnMountedVolume(
  storedPath: string,
  folderPath: string,
  volumeId: string,
  volumeIdOf: ReadVolumeId,
): Promise<boolean> {
  const mountPath = macVolumeOf(storedPath);
  if (mountPath === null || mountPath !== macVolumeOf(folderPath)) return false;
  try {
    const [mount, volumes, parent] = await Promise.all(
      [mountPath, '/Volumes', posix.dirname(storedPath)].map(volumeIdOf),
    );
    return mount === volumeId && mount !== volumes && mount === parent;
  } catch {
    return false;
  }
}

function macVolumeOf(path: string): string | null {
  return /^\/Volumes\/[^/]+/.exec(posix.normalize(path))?.[0] ?? null;
}

/** "c:" or "//server/share"; empty for other paths. */
function windowsRoot(path: string): string {
  const plainPath = path.replace(/^\\\\\?\\UNC\\/i, '\\\\').replace(/^\\\\\?\\/, '');
  const { root } = win32.parse(plainPath);
  return root.length > 1 ? root.replaceAll('\\', '/').toLowerCase().replace(/\/+$/, '') : '';
}
