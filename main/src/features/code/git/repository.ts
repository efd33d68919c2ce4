import { basename, dirname, join, relative, resolve } from 'node:path';
import { AppError } from '#shared/errors/app-error.ts';
import { userFiles } from '../../../core/user-files/user-files.ts';
import type { Setting } from './harmless-settings.ts';

/** The paths are absolute and hold no links. */
export interface GitFolders {
  /** Has `HEAD` and the index. */
  gitDir: string;
  /** Has objects, refs and settings. Linked worktrees share that of the main one. */
  commonDir: string;
}

export interface Repository extends GitFolders {
  /** The folder whose files it keeps. */
  top: string;
}

const MOST_TEXT = 100_000;
/** As deep as git follows them. */
const MOST_ALTERNATES = 5;

/**
 * The repository to which a folder belongs. A `.git` file or link may lead out of the folder, into any repository of
 * the user; so the one found there has to name this folder, as those of worktrees and submodules do.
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

/** Git doesn't write in these, or only files named by a digest. People do have links there. */
const unwritten = ['hooks', 'info', 'lfs', 'modules', 'objects', 'worktrees'];

/**
 * An archive may bring `.git/logs/HEAD` as a link to a start-up file of the user's shell. With each commit git would
 * append a line to it, which holds the name of the author: a command, if the repository says so.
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

/** Git looks for objects also in the places that a file of theirs names, and those in turn may name others. */
export async function assertObjectsHere(objects: string, depth = 0): Promise<void> {
  const lines = (await textOf(join(objects, 'info', 'alternates'))).split('\n');
  for (const address of lines.filter((line) => line && !line.startsWith('#'))) {
    // A quoted one may spell its slashes as numbers.
    if (address.startsWith('"') || isOnServer(address, objects)) throw isElsewhere(address);
    if (depth < MOST_ALTERNATES) await assertObjectsHere(resolve(objects, address), depth + 1);
  }
}

/** The real path of an address that stands in a file. Undefined where nothing is, or nobody may look. */
async function placeOf(folder: string, address: string): Promise<string | undefined> {
  if (isOnServer(address, folder)) throw isElsewhere(address);
  return await userFiles.realpath(resolve(folder, address)).catch(() => undefined);
}

/**
 * Windows signs in with the user's name and a hash of the password at whatever server a path names, so it is not even
 * looked at. Folders on a server may name that one.
 */
export function isOnServer(address: string, folder: string): boolean {
  const serverOf = (path: string) => /^[\\/]{2}([^\\/]+)/.exec(path)?.[1]?.toLowerCase();
  // `\??\UNC\server` and `\\?\UNC\server` lead there, too. File names have no question marks on Windows.
  const isDisguised = process.platform === 'win32' && address.includes('?');
  return isDisguised || (/^[\\/]{2}/.test(address) && serverOf(address) !== serverOf(folder));
}

function isElsewhere(place: string): AppError {
  return new AppError({ code: ['Code', 'RepositoryElsewhere'], message: 'Another repository', place });
}

/** Without its last line break. Empty also for a file that can't be read. */
export async function textOf(file: string): Promise<string> {
  const part = await userFiles.readPart(file, 0, MOST_TEXT).catch(() => undefined);
  return new TextDecoder().decode(part?.bytes).replace(/[\r\n]+$/, '');
}

export async function kindOf(path: string) {
  return (await userFiles.lstat(path).catch(() => undefined))?.kind;
}

/** Windows knows a path by several spellings. */
function isSame(one: string, other: string): boolean {
  return relative(one, other) === '';
}
