import { AppError } from '#shared/errors/app-error.ts';
import { messageOf } from '#shared/errors/describe-error.ts';
import type { Processes } from '../../../core/processes/processes.ts';
import { parseSettings, withoutRepositoryPrograms } from './repository-programs.ts';

const TIME_LIMIT_MS = 20_000;
const MOST_OUTPUT = 8 * 1024 * 1024;
const MOST_ERROR_TEXT = 600;

const environment = {
  GIT_TERMINAL_PROMPT: '0',
  GIT_OPTIONAL_LOCKS: '0',
  // Missing objects would be fetched by a program that the repository names.
  GIT_NO_LAZY_FETCH: '1',
  // Takes the place of `core.gitProxy`, of which git uses the first value: the one of the repository.
  GIT_PROXY_COMMAND: '',
  // File names are no patterns.
  GIT_LITERAL_PATHSPECS: '1',
  LC_ALL: 'C',
};

export interface GitResult {
  /** 0 on success. */
  code: number;
  stdout: string;
  stderr: string;
  /** It printed more than was kept. */
  isTruncated?: boolean;
  /** There is no git on this machine. */
  isMissing?: boolean;
}

export interface GitRunOptions {
  timeoutMs?: number;
  input?: string;
  /** It takes files into the repository. */
  storesFiles?: boolean;
}

export type RunGit = (folder: string, args: readonly string[], options?: GitRunOptions) => Promise<GitResult>;

/** Runs the user's git in a folder, without programs that the repository names. Never fails: the result tells. */
export function createGitRunner(processes: Pick<Processes, 'run'>): RunGit {
  const run = async (folder: string, args: readonly string[], options: GitRunOptions, env = {}) => {
    const { timeoutMs = TIME_LIMIT_MS, input } = options;
    try {
      // Windows looks for programs in the working directory first, so git is not started in the folder.
      const { exitCode, stdout, stderr, isTruncated } = await processes.run('git', ['-C', folder, ...args], {
        env: { ...process.env, ...environment, ...env },
        maxOutputBytes: MOST_OUTPUT,
        signal: AbortSignal.timeout(timeoutMs),
        ...(input !== undefined && { input }),
      });
      return { code: exitCode ?? 1, stdout, stderr, isTruncated };
    } catch (error) {
      const isMissing = (error as NodeJS.ErrnoException).code === 'ENOENT';
      return { code: 1, stdout: '', stderr: messageOf(error), isMissing };
    }
  };
  return async (folder, args, options = {}) => {
    const settings = await run(folder, ['config', '--list', '--show-scope', '-z'], {});
    if (settings.code !== 0) return settings;
    const overrides = withoutRepositoryPrograms(parseSettings(settings.stdout), options);
    return await run(folder, args, options, toVariables(overrides));
  };
}

/** Fails with git's own message unless the run succeeded. */
export function checkGitResult(result: GitResult): GitResult {
  const { code, stdout, stderr, isMissing } = result;
  if (code === 0) return result;
  const reason = (stderr.trim() || stdout.trim()).slice(0, MOST_ERROR_TEXT);
  const kind = isMissing ? 'GitMissing' : reason ? 'GitRefused' : 'GitFailed';
  throw new AppError({ code: ['Code', kind], message: reason, reason });
}

/** Names may contain what the option `-c` can't express. */
function toVariables(settings: readonly [key: string, value: string][]): NodeJS.ProcessEnv {
  const variables = settings.flatMap(([key, value], index) => [
    [`GIT_CONFIG_KEY_${index}`, key],
    [`GIT_CONFIG_VALUE_${index}`, value],
  ]);
  return { GIT_CONFIG_COUNT: `${settings.length}`, ...Object.fromEntries(variables) };
}
