import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { expect, test } from 'vitest';
import { projectRoot } from './lib/project.ts';

test.skipIf(process.platform === 'win32')(
  'what a command started ends with npm, and leaves no programs where other users could replace them',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'torvan-run-'));
    const npm = spawn('npm', ['run', 'service', '--', '--data', folder, '--port', '0'], {
      cwd: projectRoot,
      env: { ...process.env, TMPDIR: folder, NODE_COMPILE_CACHE: undefined },
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    let address = '';
    for await (const line of createInterface(npm.stdout)) {
      address = /http:\S+:\d+/.exec(line)?.[0] ?? '';
      if (address) break;
    }
    const answers = () =>
      fetch(address).then(
        () => true,
        () => false,
      );
    expect(await answers()).toBe(true);
    npm.kill();
    await once(npm, 'exit');
    await expect.poll(async () => await answers()).toBe(false);
    expect(existsSync(join(folder, 'node-compile-cache'))).toBe(false);
    rmSync(folder, { recursive: true });
  },
  20_000,
);
