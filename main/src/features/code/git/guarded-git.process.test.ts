import { execFile } from 'node:child_process';
import { cpSync, existsSync, mkdirSync, renameSync, rmSync, symlinkSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { Processes } from '../../../core/processes/processes.ts';
import { createHostileRepository, writeInto } from '../testing/hostile-repository.ts';
import { assertNoForeignServers } from './foreign-servers.ts';
import { createGit } from './git.ts';

const {
  findRepository,
  readGitStatus,
  gitFileDiff,
  gitInit,
  gitCommitAll,
  gitSwitchNewBranch,
  gitPushBranch,
} = createGit(new Processes());

const hostile = createHostileRepository();
const { place, archive, folder, nested, remote, git, set, ran } = hostile;
/** A server that asks for a name and a password, to test programs that would supply them. */
const passwordServer = createServer((_request, response) => {
  response.writeHead(401, { 'www-authenticate': 'Basic realm="x"' }).end();
});
await new Promise<void>((resolve) => passwordServer.listen(0, '127.0.0.1', resolve));
const passwordUrl = `http://127.0.0.1:${(passwordServer.address() as AddressInfo).port}/a.git`;

beforeAll(() => {
  for (const [name, value] of Object.entries(hostile.env)) vi.stubEnv(name, value);
});
beforeEach(() => hostile.unpack());
afterAll(() => {
  vi.unstubAllEnvs();
  passwordServer.close();
  hostile.remove();
});

/** Calls all functions for users, one after the other, and returns the errors. */
async function doEverything(): Promise<string> {
  const failures: string[] = [];
  const attempt = async <T>(name: string, step: Promise<T>) =>
    await step.catch((error: Error) => void failures.push(`${name}: ${error.message}`));
  const status = await attempt('status', readGitStatus(folder));
  for (const { path } of status?.files ?? []) await attempt(`diff of ${path}`, gitFileDiff(folder, path));
  await attempt('commit', gitCommitAll(folder, 'second'));
  await attempt('branch', gitSwitchNewBranch(folder, 'next'));
  await attempt('push', gitPushBranch(folder));
  return failures.join('\n');
}

/** Runs git without protection. Programs that don't end are killed. */
async function runPlainGit(): Promise<void> {
  for (const args of ['status', 'diff', 'commit -am x', 'switch -c y', 'push origin HEAD']) {
    const ending = promisify(execFile)('git', args.split(' '), { cwd: folder, timeout: 2_000 });
    ending.child.stdin?.end();
    await ending.catch(() => {});
  }
}

// The programs of the traps are shell scripts.
describe.skipIf(process.platform === 'win32')('a repository cannot run a program', () => {
  test.each(hostile.traps(passwordUrl))('by $name', async (trap) => {
    trap.set();
    const failures = await doEverything();
    expect(ran()).toBe('');
    expect(failures).toMatch(trap.fails ?? /^$/);
  });

  test('which unprotected git would run', async () => {
    const [first] = hostile.traps(passwordUrl);
    first?.set();
    await runPlainGit();
    expect(ran()).toContain('program');
  });
});

describe.skipIf(process.platform === 'win32')('the protection does not disturb', () => {
  test("the user's own settings, hooks and filters", async () => {
    const signs = { 'commit.gpgSign': 'true', 'user.signingKey': 'x', 'gpg.program': join(place, 'sign') };
    const script = '#!/bin/sh\ncat > /dev/null\necho "[GNUPG:] SIG_CREATED " >&2\necho signed by Mina\n';
    writeInto(join(place, 'sign'), script, 0o755);
    writeInto(join(place, 'hooks/commit-msg'), '#!/bin/sh\necho Checked >> "$1"\n', 0o755);
    writeInto(join(place, 'work'), '[user]\nemail = mina@work.example\n');
    const own = {
      ...signs,
      'core.hooksPath': join(place, 'hooks'),
      'filter.x.clean': 'tr a-z A-Z',
      [`includeIf.gitdir:${archive}/.path`]: join(place, 'work'),
    };
    for (const [key, value] of Object.entries(own)) git(place, 'config', '--global', key, value);
    expect(await doEverything()).toBe('');
    const commit = git(remote, 'cat-file', 'commit', 'next');
    expect(commit).toMatch(/<mina@work.example>[\s\S]*signed by Mina[\s\S]*second\nChecked/);
    expect(git(folder, 'show', 'HEAD:b.txt')).toBe('TWO\n');
    // A relative path for hooks leads into each repository, so these hooks must not run.
    git(place, 'config', '--global', 'core.hooksPath', 'hooks');
    mkdirSync(join(folder, 'hooks'));
    hostile.addHooks(join(folder, 'hooks'));
    await gitCommitAll(folder, 'third');
    expect(ran()).toBe('');
  });

  test('linked worktrees, submodules and clones of every kind', async () => {
    git(archive, 'clone', '-q', '--bare', folder, 'served.git');
    git(join(archive, 'served.git'), 'config', 'uploadpack.allowFilter', 'true');
    const url = `file://${archive}/served.git`;
    git(folder, 'worktree', 'add', '-b', 'linked', '../linked');
    git(archive, 'clone', '-q', '--depth=1', url, 'shallow');
    git(archive, 'clone', '-q', '--filter=blob:none', url, 'partial');
    git(archive, 'clone', '-q', '--sparse', url, 'sparse');
    git(archive, 'clone', '-q', '--shared', join(archive, 'served.git'), 'shared');
    git(archive, 'init', 'super');
    git(join(archive, 'super'), '-c', 'protocol.file.allow=always', 'submodule', 'add', '-q', url, 'part');
    for (const name of ['linked', 'shallow', 'partial', 'sparse', 'shared', 'super/part']) {
      const top = join(archive, name);
      writeInto(join(top, 'a.txt'), `${name}\n`);
      expect(await gitFileDiff(top, 'a.txt')).toContain(`+${name}`);
      await gitCommitAll(top, name);
      await gitSwitchNewBranch(top, `by/${name}`);
      await gitPushBranch(top);
      expect((await readGitStatus(top)).branch).toBe(`by/${name}`);
      const head = git(top, 'rev-parse', 'HEAD').trim();
      expect(git(top, 'ls-remote', 'origin', `by/${name}`)).toContain(head);
      git(top, 'fsck');
    }
  });
});

describe('a path on a server is not opened', () => {
  /**
   * A path on a server on Windows. Elsewhere it leads to an existing folder, so that the test notices if it is opened.
   */
  const onServer = (path: string) =>
    process.platform === 'win32' ? `//server.invalid/${path}` : `/${archive}/${path}`;
  const before = async () => await readGitStatus(folder);

  test.each<[name: string, lead: () => void, outcome: 'ignored' | 'refused']>([
    ['include.path', () => set(folder, { 'include.path': onServer('more') }), 'ignored'],
    ['core.excludesFile', () => set(folder, { 'core.excludesFile': onServer('more') }), 'ignored'],
    ['core.worktree', () => set(folder, { 'core.worktree': onServer('project/nested') }), 'ignored'],
    [
      'core.worktree of a submodule',
      () => {
        renameSync(join(folder, '.git'), join(archive, 'kept'));
        writeInto(join(folder, '.git'), `gitdir: ${archive}/kept\n`);
        set(join(archive, 'kept'), { 'core.worktree': onServer('project') });
      },
      'refused',
    ],
    [
      'commondir',
      () => writeInto(join(folder, '.git/commondir'), onServer('project/nested/.git')),
      'refused',
    ],
    [
      'alternates',
      () => writeInto(join(folder, '.git/objects/info/alternates'), onServer('objects')),
      'refused',
    ],
    [
      'alternates of alternates',
      () => {
        writeInto(join(folder, '.git/objects/info/alternates'), '../other\n');
        writeInto(join(folder, '.git/other/info/alternates'), onServer('objects'));
      },
      'refused',
    ],
    [
      'a .git file',
      () => {
        rmSync(join(folder, '.git'), { recursive: true });
        writeInto(join(folder, '.git'), `gitdir: ${onServer('project/nested/.git')}\n`);
      },
      'refused',
    ],
  ])('that %s names', async (_name, lead, outcome) => {
    writeInto(join(archive, 'more'), '*.txt\n');
    const status = await before();
    lead();
    if (outcome === 'ignored') expect(await readGitStatus(folder)).toEqual(status);
    else
      await expect(readGitStatus(folder)).rejects.toMatchObject({
        code: ['Code', 'RepositoryElsewhere'],
        meta: { place: expect.stringMatching(/^\/\//) },
      });
  });
});

test.each(['project/.git', 'project/sub/.git', 'project/nested/.git/commondir', '.git'])(
  'assertNoForeignServers finds a path on a server in %s',
  async (path) => {
    await assertNoForeignServers(folder);
    const file = join(archive, path);
    if (path === 'project/.git') rmSync(file, { recursive: true });
    writeInto(file, `${path.endsWith('.git') ? 'gitdir: ' : ''}//server.invalid/share\n`);
    await expect(assertNoForeignServers(folder)).rejects.toMatchObject({
      code: ['Code', 'ServerNamed'],
      meta: { file },
    });
  },
);

describe('a repository is refused that', () => {
  const secret = join(place, 'secret');
  const takeBack = () =>
    cpSync(join(place, 'packed/project/.git'), join(folder, '.git'), { recursive: true });

  test.each<[name: string, reason: string, prepare: () => void]>([
    [
      'belongs to another folder',
      'Elsewhere',
      () => writeInto(join(folder, '.git'), `gitdir: ${secret}/.git\n`),
    ],
    [
      'is a link to another one',
      'Elsewhere',
      () => symlinkSync(join(secret, '.git'), join(folder, '.git'), 'junction'),
    ],
    [
      'claims to be a worktree of another one',
      'Elsewhere',
      () => {
        writeInto(join(folder, '.git/HEAD'), 'ref: refs/heads/main\n');
        writeInto(join(folder, '.git/gitdir'), join(folder, '.git'));
        writeInto(join(folder, '.git/commondir'), join(secret, '.git'));
      },
    ],
    [
      'writes into a folder elsewhere',
      'HasLinks',
      () => {
        takeBack();
        rmSync(join(folder, '.git/logs'), { recursive: true });
        symlinkSync(join(place, 'home'), join(folder, '.git/logs'), 'junction');
      },
    ],
    [
      'has an unknown format',
      'Unknown',
      () => {
        takeBack();
        set(folder, { 'extensions.refStorage': `files://${secret}/.git` });
      },
    ],
  ])('%s', async (_name, reason, prepare) => {
    git(place, 'init', '-q', secret);
    rmSync(join(folder, '.git'), { recursive: true });
    prepare();
    await expect(gitCommitAll(folder, 'second')).rejects.toMatchObject({
      code: ['Code', `Repository${reason}`],
    });
    if (reason === 'Elsewhere') expect(await findRepository(folder)).toBeUndefined();
  });

  test('would push into a repository with checked out files', async () => {
    git(folder, 'remote', 'set-url', 'origin', './nested');
    await expect(gitPushBranch(folder)).rejects.toMatchObject({ code: ['Code', 'RemoteUnsafe'] });
  });

  test('is incomplete', async () => {
    rmSync(join(folder, '.git/HEAD'));
    await expect(gitInit(folder)).rejects.toMatchObject({ code: ['Code', 'RepositoryRemains'] });
    rmSync(join(folder, '.git'), { recursive: true });
    await gitInit(folder);
    expect((await readGitStatus(folder)).files).toHaveLength(5);
    expect(existsSync(join(nested, '.git'))).toBe(true);
  });
});
