import { dirname, join } from 'node:path';
import { AppError } from '#shared/errors/app-error.ts';
import { Semaphore } from '../../../core/async/semaphore.ts';
import { userFiles } from '../../../core/user-files/user-files.ts';
import { isOnServer, kindOf, textOf } from './repository.ts';

const MOST_AT_ONCE = 3;

/**
 * Fails if a `.git` in the folder, below it or above it, names a path on another server. Git, the agent server and its
 * search tool follow such paths when they work in the folder.
 */
export async function assertNoForeignServers(folder: string): Promise<void> {
  const turns = new Semaphore(MOST_AT_ONCE);
  const visit = async (place: string): Promise<void> => {
    const turn = await turns.acquire();
    const entries = await userFiles.readFolder(place).catch(() => []);
    turn[Symbol.dispose]();
    if (entries.some(({ name }) => isGit(name))) await check(place);
    const folders = entries.filter(({ name, kind }) => kind === 'folder' && !isGit(name));
    await Promise.all(folders.map(({ name }) => visit(join(place, name))));
  };
  for (let place = dirname(folder); place !== dirname(place); place = dirname(place)) await check(place);
  await visit(folder);
}

async function check(folder: string): Promise<void> {
  const git = join(folder, '.git');
  const isFile = (await kindOf(git)) === 'file';
  const file = isFile ? git : join(git, 'commondir');
  const address = (await textOf(file)).replace(/^gitdir: /, '');
  if (!isOnServer(address, folder)) return;
  throw new AppError({
    code: ['Code', 'ServerNamed'],
    message: 'A repository names a server',
    file,
    address,
  });
}

function isGit(name: string): boolean {
  return name.toLowerCase() === '.git';
}
