import { basename, dirname, join, relative, resolve } from 'node:path';
import { AppError } from '#shared/errors/app-error.ts';
import { userFiles } from '../../../core/user-files/user-files.ts';
import type { Setting } from './harmless-settings.ts';

/** Both paths are real paths. */
export interface GitFolders {
  /** The folder with `HEAD` and the index. */
  gitDir: string;
  /** The folder with objects, refs and settings. A linked worktree shares it with the main one. */
  commonDir: string;
}

export interface Repository extends GitFolders {
  /** The top folder of the checked out files. */
  top: string;
}

const MOST_TEXT = 100_000;
/** Git follows alternates up to the same depth. */
const MOST_ALTERNATES = 5;

/**
 * Finds the repository of a folder. A `.git` file or link could name any repository of the user, so the one found must
 * name this folder in return, as the repositories of worktrees and submodules do.
 */
export async function findRepository(
  folder: string,
  settingsOf: (folders: GitFolders) => Promise<readonly Setting[]>,
): Promise<Repository | undefined> {
  for (let top = await userFiles.realpath(folder); ; top = dirname(top)) {
    const link = join(top, '.git');
    const kind = await kindOf(link);
    const address = kind === 'file' ? /^gitdir: (.+)$/s.exec(await textOf(link))?.[1] : link;
    const gitDir = kind && address && (await placeOf(top, address));
    if (gitDir && (await kindOf(join(gitDir, 'HEAD')))) {
      const common = await textOf(join(gitDir, 'commondir'));
      const commonDir = common ? await placeOf(gitDir, common) : gitDir;
      if (!commonDir) throw isElsewhere(common);
      const namesTop = async () => {
        if (common) {
          const isOfCommon = (await placeOf(commonDir, join('worktrees', basename(gitDir)))) === gitDir;
          return isOfCommon && isSame(resolve(gitDir, await textOf(join(gitDir, 'gitdir'))), link);
        }
        if (kind === 'folder') return true;
        const settings = await settingsOf({ gitDir, commonDir });
        const worktree = settings.findLast(([key]) => key === 'core.worktree')?.[1];
        return worktree !== undefined && (await placeOf(gitDir, worktree)) === top;
      };
      if (await namesTop()) return { top, gitDir, commonDir };
      throw isElsewhere(gitDir);
    }
    if (dirname(top) === top) return undefined;
  }
}

/**
 * Links are allowed in these folders, where people do have them: git doesn't write there, or only files named by their
 * hash.
 */
const unwritten = ['hooks', 'info', 'lfs', 'modules', 'objects', 'worktrees'];

/**
 * Fails if git would write through a link. A downloaded repository may have `.git/logs/HEAD` as a link to the start-up
 * file of the user's shell. Each commit would add a line with the author's name there, and the repository can set that
 * name to a command.
 */
export async function assertNoLinks({ gitDir, commonDir }: GitFolders): Promise<void> {
  const check = async (folder: string, skipped: readonly string[] = []): Promise<void> => {
    const entries = (await userFiles.readFolder(folder)).filter(({ name }) => !skipped.includes(name));
    const link = entries.find(({ kind }) => kind === 'link');
    if (link) {
      const file = join(folder, link.name);
      throw new AppError({ code: ['Code', 'RepositoryHasLinks'], message: 'A link in the repository', file });
    }
    const folders = entries.filter(({ kind }) => kind === 'folder');
    await Promise.all(folders.map(({ name }) => check(join(folder, name))));
  };
  for (const folder of new Set([gitDir, commonDir])) await check(folder, unwritten);
}

/**
 * Fails if `info/alternates` names a folder on another server. Git reads objects from the folders listed there, and
 * from those that they list in turn.
 */
export async function assertObjectsHere(objects: string, depth = 0): Promise<void> {
  const lines = (await textOf(join(objects, 'info', 'alternates'))).split('\n');
  for (const address of lines.filter((line) => line && !line.startsWith('#'))) {
    // In a quoted path, slashes may be written as numbers.
    if (address.startsWith('"') || isOnServer(address, objects)) throw isElsewhere(address);
    if (depth < MOST_ALTERNATES) await assertObjectsHere(resolve(objects, address), depth + 1);
  }
}

/** Resolves a path that a file of the repository names. Undefined if it doesn't exist or can't be read. */
async function placeOf(folder: string, address: string): Promise<string | undefined> {
  if (isOnServer(address, folder)) throw isElsewhere(address);
  return await userFiles.realpath(resolve(folder, address)).catch(() => undefined);
}

/**
 * Whether a path leads to another server than the folder's own. Such a path must not even be opened, because Windows
 * would sign in there with the user's name and a hash of the password.
 */
export function isOnServer(address: string, folder: string): boolean {
  const serverOf = (path: string) => /^[\\/]{2}([^\\/]+)/.exec(path)?.[1]?.toLowerCase();
  // `\??\UNC\server` and `\\?\UNC\server` also name servers. File names can't have question marks on Windows.
  const isDisguised = process.platform === 'win32' && address.includes('?');
  return isDisguised || (/^[\\/]{2}/.test(address) && serverOf(address) !== serverOf(folder));
}

function isElsewhere(place: string): AppError {
  return new AppError({ code: ['Code', 'RepositoryElsewhere'], message: 'Another repository', place });
}

/** The text of a file without its last line break. Empty if the file can't be read. */
export async function textOf(file: string): Promise<string> {
  const part = await userFiles.readPart(file, 0, MOST_TEXT).catch(() => undefined);
  return new TextDecoder().decode(part?.bytes).replace(/[\r\n]+$/, '');
}

export async function kindOf(path: string) {
  return (await userFiles.lstat(path).catch(() => undefined))?.kind;
}

/** Also true for paths that Windows treats as the same although they are spelled differently. */
function isSame(one: string, other: string): boolean {
  return relative(one, other) === '';
}
