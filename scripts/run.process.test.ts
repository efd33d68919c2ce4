import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import type { Readable } from 'node:stream';
import { expect, onTestFinished, test } from 'vitest';
import { projectRoot } from './lib/project.ts';
import { canMount, mounting } from './lib/test-programs.ts';

const onOtherThanWindows = test.skipIf(process.platform === 'win32');

/** Starts the local service with a folder for all that it writes; answers once it can be reached. */
async function startService(program: string, ...args: string[]) {
  const folder = mkdtempSync(join(tmpdir(), 'torvan-run-'));
  onTestFinished(() => rmSync(folder, { recursive: true, maxRetries: 10 }));
  const starter: ChildProcess = spawn(program, [...args, '--data', folder, '--port', '0'], {
    cwd: projectRoot,
    env: { ...process.env, TMPDIR: folder, NODE_COMPILE_CACHE: undefined },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  let address = '';
  for await (const line of createInterface(starter.stdout as Readable)) {
    address = /http:\S+:\d+/.exec(line)?.[0] ?? '';
    if (address) break;
  }
  const answers = () =>
    fetch(address).then(
      () => true,
      () => false,
    );
  expect(await answers()).toBe(true);
  const end = async () => {
    starter.kill();
    await once(starter, 'exit');
    await expect.poll(answers).toBe(false);
  };
  return { folder, end };
}

onOtherThanWindows('what a command started ends with npm', async () => {
  const { end } = await startService('npm', 'run', 'service', '--');
  await end();
});

// Without npm, which may keep its own there.
onOtherThanWindows('no compiled programs lie where other users could replace them', async () => {
  const { folder, end } = await startService(process.execPath, 'scripts/run.mjs', 'service');
  await end();
  expect(existsSync(join(folder, 'node-compile-cache'))).toBe(false);
});

test.skipIf(!canMount())('a start on a full disk ends with a sentence', () => {
  const folder = mkdtempSync(join(tmpdir(), 'torvan-run-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const fillAndStart =
    'mount -t tmpfs -o size=64k tmpfs "$0" && head -c 1m /dev/zero 2>/dev/null >"$0/filler"; exec "$@"';
  const start = [process.execPath, '--disable-warning=ExperimentalWarning', 'scripts/command.ts', 'start'];
  const [program, ...args] = mounting;
  const { status, stderr } = spawnSync(program, [...args, 'sh', '-c', fillAndStart, folder, ...start], {
    cwd: projectRoot,
    env: { ...process.env, TORVAN_DATA: join(folder, 'data') },
    encoding: 'utf8',
  });
  expect([status, stderr]).toEqual([1, 'The disk is full.\n']);
});
