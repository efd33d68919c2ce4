import { join } from 'node:path';
import { AppError } from '#shared/errors/app-error.ts';
import type { GitStatus } from '#shared/ipc/namespaces/code.ts';
import type { Processes } from '../../../core/processes/processes.ts';
import { userFiles } from '../../../core/user-files/user-files.ts';
import { assertFolder } from './assert-folder.ts';
import { createGuardedGit, type GuardedGit } from './guarded-git.ts';
import { type ParsedStatus, parseStatus } from './parse-status.ts';
import { pushBranch } from './push-branch.ts';
import type { Repository } from './repository.ts';
import { checkGitResult, createGitRunner, type GitRunOptions, LONG_MS } from './run-git.ts';

const NO_REPOSITORY: GitStatus = {
  isRepo: false,
  branch: null,
  hasRemote: false,
  hasUpstream: false,
  ahead: 0,
  behind: 0,
  files: [],
};

export type Git = ReturnType<typeof createGit>;

/** What the application does with git. Each function takes a folder, which need not be the top of its repository. */
export function createGit(processes: Pick<Processes, 'run'>, hasGit = async () => true) {
  const run = createGitRunner(processes, hasGit);
  const withGit = createGuardedGit(run);

  /** Runs an action that writes to the repository. */
  const change = async (folder: string, action: (git: GuardedGit) => Promise<void>): Promise<void> => {
    await assertFolder(folder);
    const done = await withGit(folder, async (git) => [await action(git)], { writes: true });
    if (!done) throw new AppError({ code: ['Code', 'NoRepository'], message: 'Not a git repository' });
  };

  return {
    hasGit,

    /** Undefined if the folder has no repository, or names one that belongs to another folder. */
    async findRepository(folder: string): Promise<Repository | undefined> {
      const found = withGit(folder, async ({ top, gitDir, commonDir }) => ({ top, gitDir, commonDir }));
      return await found.catch(() => undefined);
    },

    async readGitStatus(folder: string): Promise<GitStatus> {
      await assertFolder(folder);
      const status = await withGit(folder, readWholeStatus).catch((error) => {
        // If git is missing, the status below says so.
        if (error instanceof AppError && String(error.code) === 'Code,GitMissing') return undefined;
        throw error;
      });
      if (status) return status;
      const { isMissing } = await run(['--version']);
      return isMissing ? { ...NO_REPOSITORY, isGitMissing: true } : NO_REPOSITORY;
    },

    /**
     * Returns an empty diff for files that the status doesn't list: the path comes from a page, and could lead out of
     * the folder.
     */
    async gitFileDiff(folder: string, file: string): Promise<string> {
      await assertFolder(folder);
      return (await withGit(folder, (git) => readDiff(git, file))) ?? '';
    },

    async gitInit(folder: string): Promise<void> {
      await assertFolder(folder);
      // If an incomplete `.git` exists, `git init` would keep its hooks and settings, and run them later.
      const remains = join(folder, '.git');
      const isThere = await userFiles.lstat(remains).catch(() => undefined);
      if (isThere)
        throw new AppError({ code: ['Code', 'RepositoryRemains'], message: 'Remains', file: remains });
      checkGitResult(await run(['-C', folder, 'init']));
    },

    async gitCommitAll(folder: string, message: string): Promise<void> {
      const text = message.trim();
      if (!text) throw new AppError({ code: ['Code', 'CommitMessageMissing'], message: 'No commit message' });
      await change(folder, async (repository) => {
        await stageAll(repository);
        const { code } = await repository.tryGit(['diff', '--cached', '--quiet']);
        if (code === 0)
          throw new AppError({ code: ['Code', 'NothingToCommit'], message: 'Nothing to commit' });
        await repository.git(['commit', '--quiet', '-m', text], { timeoutMs: LONG_MS });
      });
    },

    async gitSwitchNewBranch(folder: string, name: string): Promise<void> {
      await change(folder, async ({ git, tryGit }) => {
        const branch = name.trim();
        const { code } = await tryGit(['check-ref-format', '--branch', branch]);
        if (code !== 0)
          throw new AppError({ code: ['Code', 'BranchNameInvalid'], message: 'Not a branch name', name });
        await git(['switch', '--quiet', '--no-track', '-c', branch]);
      });
    },

    gitPushBranch: (folder: string) => change(folder, pushBranch),
  };
}

async function readStatus({ git }: GuardedGit, options?: GitRunOptions): Promise<ParsedStatus> {
  const format = ['--porcelain=v2', '--branch', '-z', '--untracked-files=all', '--renames'];
  return parseStatus((await git(['status', ...format], options)).stdout);
}

async function readWholeStatus(repository: GuardedGit): Promise<GitStatus> {
  const [status, remotes] = await Promise.all([readStatus(repository), repository.git(['remote'])]);
  const { branch, hasUpstream, ahead, behind, files } = status;
  const commit = branch === null ? await repository.tryGit(['rev-parse', '--short', 'HEAD']) : undefined;
  return {
    isRepo: true,
    branch: branch ?? (commit?.code === 0 ? commit.stdout.trim() : null),
    hasRemote: remotes.stdout.trim() !== '',
    hasUpstream,
    ahead,
    behind,
    files: files.map(({ path, status }) => ({ path, status })),
  };
}

async function readDiff(repository: GuardedGit, file: string): Promise<string> {
  const { git, tryGit } = repository;
  const found = (await readStatus(repository)).files.find(({ path }) => path === file);
  if (!found) return '';
  const format = ['--no-ext-diff', '--no-textconv', '--no-color', '--src-prefix=a/', '--dst-prefix=b/'];
  if (found.status === 'untracked') {
    // Git takes a single hyphen for the standard input.
    const path = file === '-' ? './-' : file;
    return (await tryGit(['diff', ...format, '--no-index', '--', '/dev/null', path])).stdout;
  }
  const hasCommits = (await tryGit(['rev-parse', '--verify', 'HEAD'])).code === 0;
  const emptyTree = ['hash-object', '-t', 'tree', '--stdin'];
  const base = hasCommits ? 'HEAD' : (await git(emptyTree, { input: '' })).stdout.trim();
  const paths = [file, ...(found.from ? [found.from] : [])];
  return (await git(['diff', ...format, '--find-renames', base, '--', ...paths])).stdout;
}

/** Stages the files that the status lists. `git add` would run git in nested repositories, with their settings. */
async function stageAll(repository: GuardedGit): Promise<void> {
  const { files } = await readStatus(repository, { timeoutMs: LONG_MS, maxOutputBytes: Infinity });
  const paths = files
    .filter(({ isUnstaged }) => isUnstaged)
    .flatMap(({ path, from }) => [path.replace(/\/$/, ''), ...(from ? [from] : [])]);
  await repository.git(['update-index', '--add', '--remove', '--replace', '-z', '--stdin'], {
    input: paths.map((path) => `${path}\0`).join(''),
    timeoutMs: LONG_MS,
  });
}
