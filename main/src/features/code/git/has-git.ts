import { existsSync } from 'node:fs';
import { posix } from 'node:path';
import type { Processes } from '../../../core/processes/processes.ts';

/** On a Mac without developer tools, each call of this program only opens a dialog that offers to install them. */
const MAC_GIT = '/usr/bin/git';

interface GitCheckOptions {
  platform?: NodeJS.Platform;
  env?: NodeJS.ProcessEnv;
}

/**
 * Returns a function that tells whether git can be called. On other systems than macOS it is always true: calling git
 * shows whether it is missing.
 */
export function createGitCheck(
  processes: Pick<Processes, 'run'>,
  { platform = process.platform, env = process.env }: GitCheckOptions = {},
): () => Promise<boolean> {
  let isThere = platform !== 'darwin';
  return async () => {
    // Only a positive result is kept, because git may be installed at any time.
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
