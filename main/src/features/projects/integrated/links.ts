import { lstat, readdir, rename, rmdir, symlink, unlink } from 'node:fs/promises';
import path from 'node:path';
import { comparableName } from '#shared/documents/names.ts';
import { areaLog } from '#shared/log/area-log.ts';
import { isDeviceName, RESERVED_CHARACTERS } from '../folders/folder-rules.ts';
import { isFolder } from '../folders/folder-state.ts';
import type { IntegratedSource } from './store.ts';

const log = areaLog('INTEGRATED_PROJECT');

const MAX_FOLDER_NAME_LENGTH = 40;

/** Makes a valid folder name for every file system. */
export function sanitizeFolderName(name: string): string {
  const folderName = firstCharacters(name.replace(RESERVED_CHARACTERS, '_'), MAX_FOLDER_NAME_LENGTH).replace(
    /[. ]+$/,
    '',
  );
  return isDeviceName(folderName) ? `_${folderName}` : folderName || 'project';
}

/** Does not split surrogate pairs. */
export function firstCharacters(text: string, count: number): string {
  return [...text].slice(0, count).join('');
}

/** Names each link after its folder; duplicates get a number. */
export function buildLinkNames(sourcePaths: readonly string[]): IntegratedSource[] {
  const taken = new Set<string>();
  return sourcePaths.map((sourcePath) => {
    const base = sanitizeFolderName(path.basename(sourcePath) || 'folder');
    let linkName = base;
    for (let number = 2; taken.has(comparable(linkName)); number++) linkName = `${base} (${number})`;
    taken.add(comparable(linkName));
    return { path: sourcePath, linkName };
  });
}

/** Windows and macOS ignore case in file names, macOS also Unicode normalisation. */
function comparable(name: string): string {
  return comparableName(name).toLowerCase();
}

/**
 * Junctions need no special rights on Windows but can't point to network drives; symbolic links are the
 * opposite.
 */
export async function createDirectoryLink(
  targetPath: string,
  linkPath: string,
  platform: NodeJS.Platform,
): Promise<void> {
  if (platform !== 'win32') return symlink(targetPath, linkPath, 'dir');
  try {
    await createWorkingLink(targetPath, linkPath, 'junction');
  } catch (junctionError) {
    await createWorkingLink(targetPath, linkPath, 'dir').catch(() => {
      throw junctionError;
    });
  }
}

/** Lets a link lead elsewhere. At no time is it missing for longer than it must: its documents would look deleted. */
export async function redirectLink(
  targetPath: string,
  linkPath: string,
  platform: NodeJS.Platform,
): Promise<void> {
  const nextPath = `${linkPath}.next`;
  // An interrupted attempt may have left the new link, and on Windows already removed the old one.
  await removeLink(nextPath).catch(() => {});
  await createDirectoryLink(targetPath, nextPath, platform);
  // Only Windows lets no link take the place of another.
  if (platform === 'win32') await removeLink(linkPath).catch(() => {});
  await rename(nextPath, linkPath);
}

/** Verifies the link, because Windows creates broken ones without an error. */
async function createWorkingLink(
  targetPath: string,
  linkPath: string,
  type: 'junction' | 'dir',
): Promise<void> {
  await symlink(targetPath, linkPath, type);
  if (await isFolder(linkPath)) return;
  await removeLink(linkPath);
  throw new Error(`The link does not reach its folder (${type})`);
}

/** Windows treats a junction to a network drive as an empty folder. */
function removeLink(linkPath: string): Promise<void> {
  return unlink(linkPath).catch(() => rmdir(linkPath));
}

/** Deletes only links and empty folders, never files of the user. */
export async function removeIntegratedContainer(containerDir: string): Promise<void> {
  try {
    for (const folderName of await readdir(containerDir)) {
      const projectPath = path.join(containerDir, folderName);
      for (const linkName of await readdir(projectPath)) {
        const linkPath = path.join(projectPath, linkName);
        if ((await lstat(linkPath)).isSymbolicLink()) await removeLink(linkPath);
      }
      await rmdir(projectPath);
    }
    await rmdir(containerDir);
  } catch (error) {
    log.error('실패한 통합 폴더 정리 실패', { containerDir }, error);
  }
}
