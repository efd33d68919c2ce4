import { existsSync } from 'node:fs';
import { posix } from 'node:path';
import type { Processes } from '../../../core/processes/processes.ts';

/** On a new Mac it only opens a dialog that offers to install the developer tools, each time it is called. */
const MAC_GIT = '/usr/bin/git';

interface GitCheckOptions {
  platform?: NodeJS.Platform;
  env?: NodeJS.ProcessEnv;
}

/** The function returned tells whether git can be called. Elsewhere than on a Mac that shows when it is. */
export function createGitCheck(
  processes: Pick<Processes, 'run'>,
  { platform = process.platform, env = process.env }: GitCheckOptions = {},
): () => Promise<boolean> {
  let isThere = platform !== 'darwin';
  return async () => {
    // The tools may be installed at any time, and are not removed again.
    isThere ||= (findGit(env) ?? MAC_GIT) !== MAC_GIT || (await hasDeveloperTools(processes));
    return isThere;
  };
}

function findGit({ PATH = '' }: NodeJS.ProcessEnv): string | undefined {
  return PATH.split(':')
    .map((folder) => posix.join(folder, 'git'))
    .find((path) => existsSync(path));
}

async function hasDeveloperTools(processes: Pick<Processes, 'run'>): Promise<boolean> {
  const run = await processes.run('/usr/bin/xcode-select', ['-p']).catch(() => undefined);
  return run?.exitCode === 0;
}
