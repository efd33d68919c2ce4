import { mkdir, mkdtemp, realpath, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { isAbsolute, join, relative } from 'node:path';
import { AppError } from '#shared/errors/app-error.ts';
import { userFiles } from '../../../core/user-files/user-files.ts';
import { formatSettings, harmlessSettings, parseSettings, type Setting } from './harmless-settings.ts';
import {
  assertNoLinks,
  assertObjectsHere,
  findRepository,
  type GitFolders,
  type Repository,
} from './repository.ts';
import { checkGitResult, type GitResult, type GitRunOptions, type RunGit } from './run-git.ts';

export interface GuardedGit extends Repository {
  /** Runs git at the top of the repository. Throws git's own message if that fails. */
  git(args: readonly string[], options?: GitRunOptions): Promise<GitResult>;
  /** Like `git`, but never throws: the result has the exit code. */
  tryGit: RunGit;
  /** Changes a setting in the repository itself. `git config` would change the temporary copy. */
  set(key: string, value: string): Promise<void>;
  /** Protects another repository in the same way, and returns the environment variables for it. */
  guard(other: GitFolders): Promise<GuardVariables>;
}

export interface GuardVariables {
  GIT_COMMON_DIR: string;
  GIT_OBJECT_DIRECTORY: string;
}

/** Settings that apply even against the user's own, which are not safe in a repository from somebody else. */
const forcedSettings: Setting[] = [
  ['core.fsmonitor', 'false'],
  // Cleaning up would delete objects that other worktrees need, because git can't see those from here.
  ['maintenance.auto', 'false'],
  ['gc.auto', '0'],
  // Git would start itself again in nested repositories, with all of their settings.
  ['diff.ignoresubmodules', 'dirty'],
  ['diff.submodule', 'short'],
  ['push.recursesubmodules', 'no'],
  ['status.submodulesummary', 'false'],
  ['submodule.recurse', 'false'],
];

export type WithGit = ReturnType<typeof createGuardedGit>;

/**
 * Runs the user's git on a repository that may come from a stranger. Git takes settings and hooks from
 * `GIT_COMMON_DIR`. Here that is a temporary folder, with only those settings of the repository that are known to be
 * harmless, so that git never reads the others. `GIT_DIR` is still the repository's own, with its index, refs and
 * history, and the user's settings apply.
 */
export function createGuardedGit(run: RunGit) {
  /** Returns undefined if the folder has no repository. */
  return async function withGit<T>(
    folder: string,
    action: (git: GuardedGit) => Promise<T>,
    { writes = false } = {},
  ): Promise<T | undefined> {
    const own = await realpath(await mkdtemp(join(tmpdir(), 'torvan-git-')));
    /** Reads or changes one file of settings without applying them. */
    const config = async (file: string, ...args: string[]) => {
      const all = ['config', '--file', file, '--no-includes', ...args];
      return checkGitResult(await run(all, { env: { GIT_DIR: own } })).stdout;
    };
    const settingsOf = async ({ gitDir, commonDir }: GitFolders) => {
      const settings = parseSettings(await config(join(commonDir, 'config'), '--list', '-z'));
      const hasMore = settings.some(
        ([key, value]) => key === 'extensions.worktreeconfig' && value !== 'false',
      );
      const more = hasMore && (await config(join(gitDir, 'config.worktree'), '--list', '-z').catch(() => ''));
      return more ? [...settings, ...parseSettings(more)] : settings;
    };

    let count = 0;
    const guard: GuardedGit['guard'] = async ({ gitDir, commonDir }) => {
      const objects = join(commonDir, 'objects');
      await assertObjectsHere(objects);
      if (writes) await assertNoLinks({ gitDir, commonDir });
      const place = join(own, `${count++}`);
      for (const part of ['refs', 'hooks', 'info']) await mkdir(join(place, part), { recursive: true });
      for (const part of ['info/attributes', 'info/exclude', 'shallow']) {
        const content = await userFiles.readFile(join(commonDir, part)).catch(() => undefined);
        if (content) await writeFile(join(place, part), content);
      }
      const settings = harmlessSettings(await settingsOf({ gitDir, commonDir }), writes);
      await writeFile(join(place, 'config'), formatSettings([...settings, ...forcedSettings]));
      // Git reads refs from `GIT_DIR`. If it ever looked for them here, these contents would make it fail, where an
      // empty folder would look like a new repository.
      await writeFile(join(place, 'HEAD'), 'ref: refs/heads/.invalid\n');
      await writeFile(join(place, 'packed-refs'), 'The refs are elsewhere.\n');
      return { GIT_COMMON_DIR: place, GIT_OBJECT_DIRECTORY: objects };
    };

    try {
      const repository = await findRepository(folder, settingsOf);
      if (!repository) return undefined;
      const { top, gitDir, commonDir } = repository;
      const guarded = await guard(repository);
      const variables = { ...guarded, GIT_DIR: gitDir, GIT_WORK_TREE: top };
      const tryGit: RunGit = (args, { env, ...options } = {}) =>
        run(['-C', top, ...args], { ...options, env: { ...variables, ...env } });
      const git: GuardedGit['git'] = async (args, options) => checkGitResult(await tryGit(args, options));

      const settings = join(guarded.GIT_COMMON_DIR, 'config');
      if (leadsIntoFolder(await findHooksPath(git, settings))) {
        await config(settings, 'core.hooksPath', join(guarded.GIT_COMMON_DIR, 'hooks'));
      }
      const set: GuardedGit['set'] = async (key, value) =>
        void (await config(join(commonDir, 'config'), key, value));
      return await action({ ...repository, git, tryGit, set, guard });
    } finally {
      await rm(own, { recursive: true, force: true, maxRetries: 3 }).catch(() => {});
    }
  };
}

/**
 * The path for hooks that the user has set. Also makes sure that this version of git reads no settings but the user's
 * and ours.
 */
async function findHooksPath(git: GuardedGit['git'], ours: string): Promise<string | undefined> {
  const { stdout } = await git(['config', '--list', '--show-scope', '--show-origin', '-z']);
  const fields = stdout.split('\0');
  let hooksPath: string | undefined;
  for (let index = 0; index + 2 < fields.length; index += 3) {
    const [scope = '', origin = '', entry = ''] = fields.slice(index);
    const isOfUser = ['system', 'global', 'command'].includes(scope);
    if (!isOfUser && relative(origin.replace(/^file:/, ''), ours) !== '') {
      throw new AppError({
        code: ['Code', 'RepositoryUnknown'],
        message: 'Foreign settings',
        format: origin,
      });
    }
    if (entry.startsWith('core.hookspath\n')) hooksPath = entry.slice(entry.indexOf('\n') + 1);
  }
  return hooksPath;
}

/**
 * Whether the path is relative: git would look for the hooks in the repository. It completes paths that begin with `~`
 * or `%(prefix)`.
 */
function leadsIntoFolder(hooksPath: string | undefined): boolean {
  return hooksPath !== undefined && !isAbsolute(hooksPath) && !/^(~|%\(prefix\))/.test(hooksPath);
}
