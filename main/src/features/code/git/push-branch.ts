import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { AppError } from '#shared/errors/app-error.ts';
import { userFiles } from '../../../core/user-files/user-files.ts';
import type { GuardedGit } from './guarded-git.ts';
import { LONG_MS } from './run-git.ts';

/** Other protocols are forbidden, because an address such as `ext::…` runs a command. */
const networkOptions = { timeoutMs: LONG_MS, env: { GIT_ALLOW_PROTOCOL: 'file:git:http:https:ssh' } };

/**
 * Pushes the branch to its upstream branch. Without one it pushes to the default remote, usually `origin`, and sets the
 * upstream branch.
 */
export async function pushBranch(repository: GuardedGit): Promise<void> {
  const { git, tryGit, set, commonDir } = repository;
  const head = await tryGit(['symbolic-ref', '--quiet', '--short', 'HEAD']);
  const branch = head.stdout.trim();
  if (!branch) throw new AppError({ code: ['Code', 'NotOnBranch'], message: 'No branch is checked out' });
  const format = '--format=%(push:remotename)%00%(upstream)';
  const { stdout } = await git(['for-each-ref', format, `refs/heads/${branch}`]);
  const [remote = '', upstream = ''] = stdout.trim().split('\0');
  const target = remote || 'origin';
  // Files in Git LFS must be pushed first. Usually a hook does that, but the repository's hooks don't run here.
  if (await exists(join(commonDir, 'lfs', 'objects')))
    await git(['lfs', 'push', target, branch], networkOptions);
  const receivePack = `--receive-pack=${await receivePackFor(repository, target)}`;
  if (upstream) {
    await git(['push', receivePack], networkOptions);
    return;
  }
  await git(['push', receivePack, target, branch], networkOptions);
  await set(`branch.${branch}.remote`, target);
  await set(`branch.${branch}.merge`, `refs/heads/${branch}`);
}

/**
 * The program that receives the commits. For a repository on this computer it would run that repository's hooks and
 * settings, which may come from the same stranger, so it is protected in the same way.
 */
async function receivePackFor({ tryGit, guard, top }: GuardedGit, remote: string): Promise<string> {
  const { code, stdout } = await tryGit(['remote', 'get-url', '--push', '--all', remote]);
  const addresses = code === 0 ? stdout.split('\n').filter(Boolean) : [remote];
  const paths = addresses.map(localPathOf).filter((path) => path !== undefined);
  const [path] = paths;
  if (path === undefined) return 'git-receive-pack';
  const place = resolve(top, path);
  // Git looks for the repository in this order.
  for (const gitDir of [place, `${place}.git`]) {
    const hasFiles = await exists(join(gitDir, '.git'));
    if (!hasFiles && !(await exists(join(gitDir, 'HEAD')))) continue;
    // The same program would be used for all addresses.
    if (hasFiles || addresses.length > 1)
      throw new AppError({ code: ['Code', 'RemoteUnsafe'], message: 'Not a bare repository', remote: path });
    const variables = Object.entries(await guard({ gitDir, commonDir: gitDir }));
    const words = variables.map(([name, value]) => `${name}='${value.replaceAll("'", "'\\''")}'`);
    return [...words, 'git-receive-pack'].join(' ');
  }
  throw new AppError({ code: ['Code', 'RemoteMissing'], message: 'No remote repository', remote: path });
}

/**
 * The path of a repository on this computer. Undefined for other addresses, such as `https://…` or `name:path` for SSH.
 */
function localPathOf(address: string): string | undefined {
  if (/^file:/i.test(address)) return fileURLToPath(address);
  if (/^~[\\/]/.test(address)) return join(homedir(), address.slice(2));
  return /^([a-z][\w+.-]*:\/\/|[^/\\]{2,}:)/i.test(address) ? undefined : address;
}

const exists = async (path: string) => Boolean(await userFiles.lstat(path).catch(() => undefined));
