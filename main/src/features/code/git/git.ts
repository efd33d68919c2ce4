import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { AppError } from '#shared/errors/app-error.ts';
import type { GitStatus } from '#shared/ipc/namespaces/code.ts';
import { isWithin } from '../../../core/paths/is-within.ts';
import type { Processes } from '../../../core/processes/processes.ts';
import { userFiles } from '../../../core/user-files/user-files.ts';
import { assertFolder } from '../assert-folder.ts';
import { type ParsedStatus, parseStatus } from './parse-status.ts';
import { checkGitResult, createGitRunner, type GitRunOptions } from './run-git.ts';

/** For what writes many files, asks for a passphrase or goes over the network. */
const LONG_MS = 60_000;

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

/** The repository to which a folder belongs; the folder need not be its top. */
export function createGit(processes: Pick<Processes, 'run'>) {
  const runGit = createGitRunner(processes);
  const runGitChecked = async (folder: string, args: readonly string[], options?: GitRunOptions) =>
    checkGitResult(await runGit(folder, args, options)).stdout;
  const succeeds = async (folder: string, args: readonly string[]) => (await runGit(folder, args)).code === 0;

  const topOf = async (folder: string) =>
    (await runGitChecked(folder, ['rev-parse', '--show-toplevel'])).replace(/\r?\n$/, '');

  const readStatus = async (folder: string): Promise<ParsedStatus & { isTruncated: boolean }> => {
    const format = ['--porcelain=v2', '--branch', '-z', '--untracked-files=all', '--renames'];
    // A nested repository has settings of its own, which may name programs.
    const args = ['status', ...format, '--ignore-submodules=dirty'];
    const { stdout, isTruncated = false } = checkGitResult(await runGit(folder, args));
    return { ...parseStatus(stdout), isTruncated };
  };

  const shortCommitOf = async (folder: string): Promise<string | null> => {
    const { code, stdout } = await runGit(folder, ['rev-parse', '--short', 'HEAD']);
    return code === 0 ? stdout.trim() : null;
  };

  const readGitStatus = async (folder: string): Promise<GitStatus> => {
    await assertFolder(folder);
    const { stdout } = await runGit(folder, ['rev-parse', '--is-inside-work-tree']);
    if (stdout.trim() !== 'true') return NO_REPOSITORY;
    const [status, remotes] = await Promise.all([readStatus(folder), runGit(folder, ['remote'])]);
    const { branch, hasUpstream, ahead, behind, files } = status;
    return {
      isRepo: true,
      branch: branch ?? (await shortCommitOf(folder)),
      hasRemote: remotes.stdout.trim() !== '',
      hasUpstream,
      ahead,
      behind,
      files: files.map(({ path, status }) => ({ path, status })),
    };
  };

  /** Empty for whatever the status does not list: the path comes from a page and may lead anywhere. */
  const gitFileDiff = async (folder: string, file: string): Promise<string> => {
    await assertFolder(folder);
    const { files } = await readStatus(folder);
    const found = files.find(({ path }) => path === file);
    if (!found) return '';
    const top = await topOf(folder);
    const format = ['--no-ext-diff', '--no-textconv', '--no-color', '--src-prefix=a/', '--dst-prefix=b/'];
    if (found.status === 'untracked') {
      // A single hyphen would be the standard input.
      const path = file === '-' ? './-' : file;
      return (await runGit(top, ['diff', ...format, '--no-index', '--', '/dev/null', path])).stdout;
    }
    const hasCommits = await succeeds(top, ['rev-parse', '--verify', 'HEAD']);
    const emptyTree = ['hash-object', '-t', 'tree', '--stdin'];
    const base = hasCommits ? 'HEAD' : (await runGitChecked(top, emptyTree, { input: '' })).trim();
    const paths = [file, ...(found.from ? [found.from] : [])];
    const args = ['diff', ...format, '--find-renames', '--ignore-submodules=dirty', base, '--', ...paths];
    return await runGitChecked(top, args);
  };

  const gitInit = async (folder: string): Promise<void> => {
    await assertFolder(folder);
    await runGitChecked(folder, ['init']);
  };

  /** Takes in what the status lists. `git add` would look into nested repositories. */
  const stageAll = async (folder: string): Promise<void> => {
    const top = await topOf(folder);
    let isTruncated: boolean;
    do {
      const status = await readStatus(top);
      isTruncated = status.isTruncated;
      const paths = status.files
        .filter(({ isUnstaged }) => isUnstaged)
        .flatMap(({ path, from }) => [path.replace(/\/$/, ''), ...(from ? [from] : [])]);
      await runGitChecked(top, ['update-index', '--add', '--remove', '--replace', '-z', '--stdin'], {
        input: paths.map((path) => `${path}\0`).join(''),
        timeoutMs: LONG_MS,
        storesFiles: true,
      });
    } while (isTruncated);
  };

  const gitCommitAll = async (folder: string, message: string): Promise<void> => {
    await assertFolder(folder);
    const text = message.trim();
    if (!text) throw new AppError({ code: ['Code', 'CommitMessageMissing'], message: 'No commit message' });
    await stageAll(folder);
    // Without changes `git commit` prints the status, for which it looks into nested repositories.
    if (await succeeds(folder, ['diff', '--cached', '--quiet'])) {
      throw new AppError({ code: ['Code', 'NothingToCommit'], message: 'Nothing to commit' });
    }
    await runGitChecked(folder, ['commit', '--quiet', '-m', text], { timeoutMs: LONG_MS });
  };

  const gitSwitchNewBranch = async (folder: string, name: string): Promise<void> => {
    await assertFolder(folder);
    const branch = name.trim();
    if (!(await succeeds(folder, ['check-ref-format', '--branch', branch]))) {
      throw new AppError({ code: ['Code', 'BranchNameInvalid'], message: 'Not a branch name', name });
    }
    await runGitChecked(folder, ['switch', '--quiet', '--no-recurse-submodules', '-c', branch]);
  };

  const gitPushBranch = async (folder: string): Promise<void> => {
    await assertFolder(folder);
    // The repository could name another program that receives.
    const push = ['push', '--no-recurse-submodules', '--receive-pack=git-receive-pack'];
    if (await succeeds(folder, ['rev-parse', '--abbrev-ref', '@{upstream}'])) {
      const head = (await runGitChecked(folder, ['symbolic-ref', 'HEAD'])).trim();
      const remote = await runGitChecked(folder, ['for-each-ref', '--format=%(push:remotename)', head]);
      await assertRemoteOutside(folder, remote.trim());
      await runGitChecked(folder, push, { timeoutMs: LONG_MS });
      return;
    }
    const branch = (await runGitChecked(folder, ['branch', '--show-current'])).trim();
    if (!branch) throw new AppError({ code: ['Code', 'NotOnBranch'], message: 'No branch is checked out' });
    await assertRemoteOutside(folder, 'origin');
    await runGitChecked(folder, [...push, '-u', 'origin', branch], { timeoutMs: LONG_MS });
  };

  /** A repository that receives a push runs hooks of its own: one in the folder could have been put there for that. */
  const assertRemoteOutside = async (folder: string, remote: string): Promise<void> => {
    const top = await userFiles.realpath(await topOf(folder));
    const { code, stdout } = await runGit(folder, ['remote', 'get-url', '--push', '--all', remote]);
    for (const address of code === 0 ? stdout.split('\n').filter(Boolean) : [remote]) {
      const path = localPathOf(address);
      if (path === undefined) continue;
      const place = await userFiles.realpath(resolve(top, path)).catch(() => undefined);
      if (place !== undefined && isWithin(top, place)) {
        throw new AppError({
          code: ['Code', 'RemoteInFolder'],
          message: 'Remote in the folder',
          remote: address,
        });
      }
    }
  };

  return {
    runGit,
    readGitStatus,
    gitFileDiff,
    gitInit,
    gitCommitAll,
    gitSwitchNewBranch,
    gitPushBranch,
  };
}

/** Undefined for an address on another machine: `https://…`, or `name:path` for SSH. */
function localPathOf(address: string): string | undefined {
  if (/^file:/i.test(address)) return fileURLToPath(address);
  return /^([a-z][\w+.-]*:\/\/|[^/\\]{2,}:)/i.test(address) ? undefined : address;
}
