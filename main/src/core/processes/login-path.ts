import { homedir } from 'node:os';
import { messageOf } from '#shared/errors/describe-error.ts';
import { areaLog } from '#shared/log/area-log.ts';
import type { Processes } from './processes.ts';

const log = areaLog('PROCESSES');

const TIME_LIMIT_MS = 10_000;
const MARK = '=torvan=';

interface LoginPathOptions {
  platform?: NodeJS.Platform;
  env?: NodeJS.ProcessEnv;
}

/**
 * Started from the Dock, the application finds only the programs that came with the system. The function returned
 * takes over the search path of the user's shell, which knows those of Homebrew or nvm. It asks the shell once.
 */
export function createLoginPath(
  processes: Pick<Processes, 'run'>,
  { platform = process.platform, env = process.env }: LoginPathOptions = {},
): () => Promise<void> {
  let taken: Promise<void> | undefined;
  const take = async () => {
    const path = await readLoginPath(processes, env).catch((error) => {
      log.warn('셸의 검색 경로 읽기 실패', messageOf(error));
    });
    if (path) env.PATH = path;
  };
  // What a shell has started has its search path already.
  const isComplete = platform !== 'darwin' || env.SHLVL !== undefined;
  return async () => {
    if (isComplete) return;
    taken ??= take();
    await taken;
  };
}

/** As in a terminal the shell is interactive: nvm, for one, is set up only there. */
async function readLoginPath(
  processes: Pick<Processes, 'run'>,
  env: NodeJS.ProcessEnv,
): Promise<string | undefined> {
  const print = `echo ${MARK}; /usr/bin/printenv PATH; echo ${MARK}`;
  const { stdout } = await processes.run(env.SHELL || '/bin/zsh', ['-i', '-l', '-c', print], {
    cwd: homedir(),
    // Nobody would see what they ask or open.
    env: { ...env, DISABLE_AUTO_UPDATE: 'true', ZSH_TMUX_AUTOSTART: 'false' },
    signal: AbortSignal.timeout(TIME_LIMIT_MS),
  });
  // The user's settings may print something, too.
  return stdout.split(`${MARK}\n`)[1]?.trim();
}
