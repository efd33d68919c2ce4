import { AppError } from '#shared/errors/app-error.ts';
import { messageOf } from '#shared/errors/describe-error.ts';
import type { Processes } from '../../../core/processes/processes.ts';

const TIME_LIMIT_MS = 20_000;
/** The time limit for commands that write many files, ask for a passphrase or use the network. */
export const LONG_MS = 60_000;
const MOST_OUTPUT = 8 * 1024 * 1024;
const MOST_ERROR_TEXT = 600;

const environment = {
  GIT_TERMINAL_PROMPT: '0',
  GIT_OPTIONAL_LOCKS: '0',
  // Forbids network access unless a call allows it. In a partial clone even `git status` would download files.
  GIT_ALLOW_PROTOCOL: 'none',
  GIT_NO_LAZY_FETCH: '1',
  // Keeps git from reading file names as patterns.
  GIT_LITERAL_PATHSPECS: '1',
  LC_ALL: 'C',
};

/** Variables that would make git work on another repository, if the application has inherited them. */
const REPOSITORY_VARIABLES =
  /^GIT_(.*_DIRECTOR(Y|IES)|(COMMON_)?DIR|INDEX_FILE|NAMESPACE|PREFIX|REFERENCE_BACKEND|SHALLOW_FILE|WORK_TREE)$/i;

export interface GitResult {
  /** 0 on success. */
  code: number;
  stdout: string;
  stderr: string;
  /** Whether git is missing on this machine. */
  isMissing?: boolean;
}

export interface GitRunOptions {
  timeoutMs?: number;
  /** Longer output is cut off. */
  maxOutputBytes?: number;
  input?: string;
  env?: NodeJS.ProcessEnv;
}

export type RunGit = (args: readonly string[], options?: GitRunOptions) => Promise<GitResult>;

/** Runs the user's git without any protection from the repository. Never throws: the result has the exit code. */
export function createGitRunner(processes: Pick<Processes, 'run'>, hasGit = async () => true): RunGit {
  return async (args, options = {}) => {
    const { timeoutMs = TIME_LIMIT_MS, maxOutputBytes = MOST_OUTPUT, input, env } = options;
    if (!(await hasGit())) return { code: 1, stdout: '', stderr: '', isMissing: true };
    const inherited = Object.entries(process.env).filter(([name]) => !REPOSITORY_VARIABLES.test(name));
    try {
      const { exitCode, stdout, stderr } = await processes.run('git', args, {
        env: { ...Object.fromEntries(inherited), ...environment, ...env },
        maxOutputBytes,
        signal: AbortSignal.timeout(timeoutMs),
        ...(input !== undefined && { input }),
      });
      return { code: exitCode ?? 1, stdout, stderr };
    } catch (error) {
      const isMissing = (error as NodeJS.ErrnoException).code === 'ENOENT';
      return { code: 1, stdout: '', stderr: messageOf(error), isMissing };
    }
  };
}

/** Throws git's own message unless the run succeeded. */
export function checkGitResult(result: GitResult): GitResult {
  const { code, stdout, stderr, isMissing } = result;
  if (code === 0) return result;
  const reason = (stderr.trim() || stdout.trim()).slice(0, MOST_ERROR_TEXT);
  const kind = isMissing ? 'GitMissing' : reason ? 'GitRefused' : 'GitFailed';
  throw new AppError({ code: ['Code', kind], message: reason, reason });
}
