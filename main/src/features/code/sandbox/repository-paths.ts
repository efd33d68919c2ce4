import { readFile } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { isWithin } from '../../../core/paths/is-within.ts';
import { userFiles } from '../../../core/user-files/user-files.ts';
import type { RunGit } from '../git/run-git.ts';

export interface RepositoryPaths {
  writablePaths: string[];
  protectedPaths: string[];
}

/**
 * What the agent may write besides its folder to commit there, and what it may not: hooks and settings of the
 * repository name programs, which the user's own git would run outside of the sandbox.
 */
export async function findRepositoryPaths(runGit: RunGit, folder: string): Promise<RepositoryPaths> {
  const names = ['--show-toplevel', '--git-dir', '--git-common-dir'];
  const { code, stdout } = await runGit(folder, ['rev-parse', '--path-format=absolute', ...names]);
  const [top = '', gitDir = '', commonDir = ''] = stdout.split(/\r?\n/);
  const isRepository = code === 0 && commonDir !== '' && (await isOwn(top, gitDir, commonDir));
  // Protected even before they exist, so that nobody else creates them.
  const own = join(folder, '.git');
  const protectedPaths = [join(own, 'hooks'), join(own, 'config')];
  if (!isRepository) return { writablePaths: [folder], protectedPaths };
  return {
    writablePaths: [folder, ...new Set([gitDir, commonDir].filter((path) => !isWithin(folder, path)))],
    protectedPaths: [
      ...new Set([
        ...protectedPaths,
        join(commonDir, 'hooks'),
        join(commonDir, 'config'),
        join(gitDir, 'config.worktree'),
      ]),
    ],
  };
}

/** A file in the folder can name any repository as its own. That one has to name the folder, too. */
async function isOwn(top: string, gitDir: string, commonDir: string): Promise<boolean> {
  if (!isWithin(commonDir, gitDir)) return false;
  const link = join(top, '.git');
  if (gitDir === (await userFiles.realpath(link))) return true;
  const worktree = await readFile(join(gitDir, 'gitdir'), 'utf8').catch(() => undefined);
  if (worktree !== undefined) return resolve(gitDir, worktree.trim()) === link;
  const config = await readFile(join(gitDir, 'config'), 'utf8').catch(() => '');
  const submodule = /^\s*worktree\s*=\s*(.+?)\s*$/m.exec(config)?.[1];
  return submodule !== undefined && resolve(gitDir, submodule) === dirname(link);
}
