import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { build } from '../building/build.ts';
import { projectRoot } from '../lib/project.ts';
import { takeTurn } from '../lib/turn.ts';
import { runsOnElectron } from '../running/application.ts';
import { findRunningService } from '../running/service-address.ts';
import { findApplication } from '../running/until-none-runs.ts';

test.skipIf(runsOnElectron())(
  'the service stays for an application that opens while another ends',
  async () => {
    await build();
    const folder = mkdtempSync(join(tmpdir(), 'torvan-start-'));
    onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 10 }));
    const userData = join(folder, 'application');
    const start = spawn(process.execPath, ['scripts/command.ts', 'start'], {
      cwd: projectRoot,
      env: { ...process.env, TORVAN_DATA: folder, TORVAN_HEADLESS: '1' },
      stdio: 'ignore',
    });
    const ended = once(start, 'exit');
    onTestFinished(() => void start.kill());
    await expect.poll(() => findRunningService(folder)).toBeDefined();
    await expect.poll(() => findApplication(userData)).toBeDefined();
    const application = await findApplication(userData);

    // As another start that has found the service, and only now opens its application.
    const turn = takeTurn(join(folder, 'start.lock'));
    process.kill(application?.id ?? 0);
    await expect.poll(() => findApplication(userData)).toBeUndefined();
    expect(await Promise.race([ended, sleep(1000, 'waits')])).toBe('waits');
    const args = ['-e', 'setInterval(() => {}, 1000)', '--', `--user-data-dir=${userData}`];
    const other = spawn(process.execPath, args, { stdio: 'ignore' });
    turn[Symbol.dispose]();
    expect(await findRunningService(folder)).toBeDefined();

    other.kill();
    await ended;
    expect(await findRunningService(folder)).toBeUndefined();
  },
);
