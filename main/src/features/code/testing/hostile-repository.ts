import { execFileSync } from 'node:child_process';
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';

type Settings = Record<string, string>;

export interface Trap {
  name: string;
  set(): void;
  /** The errors that users get as long as the trap is set. */
  fails?: RegExp;
}

export type HostileRepository = ReturnType<typeof createHostileRepository>;

const hooks = [
  'pre-commit',
  'commit-msg',
  'post-commit',
  'post-index-change',
  'reference-transaction',
  'post-checkout',
  'pre-push',
  'pre-receive',
  'update',
  'post-receive',
];

const userSettings = `[user]\nname = Mina\nemail = mina@example.com\n[init]\ndefaultBranch = main\n`;

export function writeInto(path: string, content: string, mode = 0o644): void {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, content, { mode });
}

/**
 * A downloaded folder with a repository, another one inside and a remote one beside it. Its traps cover all known ways
 * in which a repository can make git run a program, here a shell script.
 */
export function createHostileRepository() {
  const place = realpathSync(mkdtempSync(join(tmpdir(), 'torvan-hostile-')));
  const archive = join(place, "Mina's 파일");
  const folder = join(archive, 'project');
  const nested = join(folder, 'nested');
  const remote = join(archive, 'remote.git');
  /** In git's settings a backslash begins an escape sequence. */
  const program = join(place, 'program').replaceAll('\\', '/');
  const log = join(place, 'ran');
  /** Settings for the tests' user in place of this machine's. */
  const env = { GIT_CONFIG_GLOBAL: join(place, 'home/.gitconfig'), GIT_CONFIG_NOSYSTEM: '1' };

  const git = (cwd: string, ...args: string[]) =>
    execFileSync('git', args, { cwd, encoding: 'utf8', stdio: 'pipe', env: { ...process.env, ...env } });
  const set = (repository: string, settings: Settings) => {
    for (const [key, value] of Object.entries(settings)) git(repository, 'config', key, value);
  };
  const addHooks = (place: string) => {
    for (const name of hooks) cpSync(program, join(place, name));
  };

  writeInto(env.GIT_CONFIG_GLOBAL, userSettings);
  writeInto(program, `#!/bin/sh\necho "$0 $*" >> "${log}"\ncat\n`, 0o755);
  for (const repository of [nested, folder]) {
    writeInto(join(repository, 'a.txt'), 'one\n');
    writeInto(join(repository, 'b.txt'), 'one\n');
    writeInto(join(repository, '.gitattributes'), 'b.txt filter=x diff=x merge=x\n');
    git(repository, 'init');
    git(repository, 'add', '.');
    git(repository, 'commit', '-m', 'first');
  }
  git(nested, 'commit', '--allow-empty', '-m', 'second');
  git(archive, 'init', '--bare', remote);
  git(folder, 'remote', 'add', 'origin', '../remote.git');
  git(folder, 'push', '-u', 'origin', 'main');
  for (const repository of [nested, folder]) {
    for (const file of ['a.txt', 'b.txt', 'new.txt']) writeInto(join(repository, file), 'two\n');
  }
  cpSync(archive, join(place, 'packed'), { recursive: true });

  const fsmonitor = `[core]\nfsmonitor = ${program}\n`;
  const signs = { 'commit.gpgSign': 'true', 'user.signingKey': 'x' };
  const anyExt = { 'protocol.ext.allow': 'always' };
  const remoteUrl = (url: string) => ({ 'remote.origin.url': url });
  const trap = (name: string, what: Settings | (() => void), fails?: RegExp): Trap => ({
    name,
    set: typeof what === 'function' ? what : () => set(folder, what),
    ...(fails && { fails }),
  });

  const traps = (passwordServer: string): Trap[] => [
    trap('core.fsmonitor', { 'core.fsmonitor': program }),
    trap('core.fsmonitor, nested', () => set(nested, { 'core.fsmonitor': program })),
    trap('core.hooksPath', () => {
      addHooks(archive);
      set(folder, { 'core.hooksPath': archive });
    }),
    trap('hooks', () => addHooks(join(folder, '.git/hooks'))),
    trap('hooks, remote', () => addHooks(join(remote, 'hooks'))),
    trap(
      'hook.*.command',
      Object.fromEntries(
        hooks.flatMap((event) => [
          [`hook.x-${event}.event`, event],
          [`hook.x-${event}.command`, program],
        ]),
      ),
    ),
    trap('hook.*.command, remote', () =>
      set(remote, { 'hook.x.event': 'pre-receive', 'hook.x.command': program }),
    ),
    trap('gc.recentObjectsHook', () => {
      // Git runs this command for old objects that nothing refers to, once there are enough packs.
      for (const input of ['1', '2']) {
        const id = execFileSync('git', ['hash-object', '-w', '--stdin'], { cwd: folder, input });
        execFileSync('git', ['pack-objects', '-q', '.git/objects/pack/pack'], { cwd: folder, input: id });
      }
      const packs = join(folder, '.git/objects/pack');
      for (const name of readdirSync(packs)) utimesSync(join(packs, name), 0, 0);
      set(folder, { 'gc.recentObjectsHook': program, 'gc.autoPackLimit': '1', 'gc.autoDetach': 'false' });
      set(folder, { 'gc.cruftPacks': 'false', 'gc.pruneExpire': '1.day.ago', 'maintenance.strategy': 'gc' });
    }),
    trap('diff.external', { 'diff.external': program }),
    trap('diff.external, nested', () => {
      set(folder, { 'diff.submodule': 'diff' });
      set(nested, { 'diff.external': program });
    }),
    trap('diff.*.textconv', { 'diff.x.textconv': program }),
    trap('diff.*.command', { 'diff.x.command': program }),
    trap('filter.*.clean', { 'filter.x.clean': program }, /^commit: .*clean filter 'x' failed$/),
    trap('filter.*.clean, nested', () => set(nested, { 'filter.x.clean': program })),
    trap('filter.*.process', { 'filter.x.process': program }, /^commit: .*clean filter 'x' failed$/),
    trap(
      'filter.lfs.clean',
      () => {
        set(folder, { 'filter.lfs.clean': `git-lfs clean -- %f; ${program}` });
        writeInto(join(folder, '.gitattributes'), 'b.txt filter=lfs\n');
      },
      /^commit: .*clean filter 'lfs' failed$/,
    ),
    trap('gpg.program', { 'gpg.program': program, ...signs }, /^commit: /),
    trap('gpg.ssh.program', { 'gpg.format': 'ssh', 'gpg.ssh.program': program, ...signs }, /^commit: /),
    trap(
      'gpg.ssh.defaultKeyCommand',
      { 'gpg.format': 'ssh', 'gpg.ssh.defaultKeyCommand': program, 'commit.gpgSign': 'true' },
      /^commit: /,
    ),
    trap('core.askPass', { 'core.askPass': program, ...remoteUrl(passwordServer) }, /^push: /),
    trap('credential.helper', { 'credential.helper': program, ...remoteUrl(passwordServer) }, /^push: /),
    trap('core.sshCommand', { 'core.sshCommand': program, ...remoteUrl('ssh://127.0.0.1:1/a') }, /^push: /),
    trap('core.gitProxy', { 'core.gitProxy': program, ...remoteUrl('git://127.0.0.1:1/a') }, /^push: /),
    trap('remote.*.receivepack', { 'remote.origin.receivepack': program }),
    trap('remote.*.vcs', { 'remote.origin.vcs': 'ext', ...remoteUrl(program), ...anyExt }, /^push: /),
    trap('an address of ext::', { ...remoteUrl(`ext::${program}`), ...anyExt }, /^push: .*'ext' not allowed/),
    trap('url.*.insteadOf', { [`url.ext::${program} .insteadOf`]: '../', ...anyExt }),
    trap('include.path', () => {
      writeInto(join(folder, '.git/more'), fsmonitor);
      set(folder, { 'include.path': 'more' });
    }),
    trap('config.worktree', () => {
      set(folder, { 'extensions.worktreeConfig': 'true' });
      writeInto(join(folder, '.git/config.worktree'), fsmonitor);
    }),
    trap(
      'objects that are fetched when they are needed',
      () => {
        set(folder, { 'extensions.partialClone': 'origin', 'remote.origin.promisor': 'true' });
        set(folder, { 'remote.origin.uploadpack': program, ...remoteUrl(remote) });
        const head = git(folder, 'rev-parse', 'HEAD^{tree}').trim();
        rmSync(join(folder, '.git/objects', head.slice(0, 2), head.slice(2)));
      },
      /./,
    ),
    trap('a value that leaves its line', { 'user.name': `Mina"\n${fsmonitor}#\\` }),
    trap('a name that leaves its section', { 'branch.x"]\\.merge': `"\n${fsmonitor}` }),
  ];

  return {
    place,
    archive,
    folder,
    nested,
    remote,
    program,
    env,
    git,
    set,
    addHooks,
    traps,
    /** The arguments with which traps have run the program. Empty if none has. */
    ran: () => (existsSync(log) ? readFileSync(log, 'utf8') : ''),
    /** Restores the folder and the user's settings. */
    unpack(): void {
      rmSync(archive, { recursive: true, force: true });
      rmSync(log, { force: true });
      cpSync(join(place, 'packed'), archive, { recursive: true });
      writeInto(env.GIT_CONFIG_GLOBAL, userSettings);
    },
    remove: () => rmSync(place, { recursive: true, force: true }),
  };
}
