import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createLoginPath } from './login-path.ts';
import { Processes } from './processes.ts';

const FROM_DOCK = '/usr/bin:/bin:/usr/sbin:/sbin';

/** A shell whose settings print a greeting, and lead to other programs if it is asked as in a terminal. */
function writeShell(end: string): string {
  const folder = mkdtempSync(join(tmpdir(), 'torvan-shell-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const shell = join(folder, 'shell');
  writeFileSync(
    shell,
    `#!/bin/sh
echo Welcome
[ "$1 $2 $3" = "-i -l -c" ] && PATH="/opt/homebrew/bin:$PATH"
${end}
`,
  );
  chmodSync(shell, 0o755);
  return shell;
}

test.skipIf(process.platform === 'win32')(
  'a Mac takes over where the shell looks for programs, unless it was started by one',
  async () => {
    const processes = new Processes();
    const run = vi.spyOn(processes, 'run');
    const env: NodeJS.ProcessEnv = { PATH: FROM_DOCK, SHELL: writeShell('eval "$4"') };
    const takeLoginPath = createLoginPath(processes, { platform: 'darwin', env });
    await Promise.all([takeLoginPath(), takeLoginPath()]);
    expect([env.PATH, run.mock.calls.length]).toEqual([`/opt/homebrew/bin:${FROM_DOCK}`, 1]);

    const fromTerminal = { ...env, PATH: '/my/own', SHLVL: '1' };
    await createLoginPath(processes, { platform: 'darwin', env: fromTerminal })();
    expect(fromTerminal.PATH).toBe('/my/own');
  },
);

test.skipIf(process.platform === 'win32')('a shell that fails changes nothing', async () => {
  for (const SHELL of [writeShell('exit 1'), '/none']) {
    const env: NodeJS.ProcessEnv = { PATH: FROM_DOCK, SHELL };
    await createLoginPath(new Processes(), { platform: 'darwin', env })();
    expect(env.PATH).toBe(FROM_DOCK);
  }
});
