import { once } from 'node:events';
import { globSync, mkdtempSync, readFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Readable } from 'node:stream';
import { text } from 'node:stream/consumers';
import { expect, onTestFinished, test, vi } from 'vitest';
import { launchApplication, runsOnElectron } from './application.ts';

const onChromium = test.skipIf(runsOnElectron());

onChromium(
  "no other program reaches into a developer's application, which knows no key of a model",
  async () => {
    vi.stubEnv('TORVAN_MODEL_API_KEY', 'secret-key');
    onTestFinished(() => void vi.unstubAllEnvs());
    const userData = mkdtempSync(join(tmpdir(), 'torvan-application-'));
    const settings = { apiBaseUrl: 'http://127.0.0.1:9', autoUpdateEnabled: false };
    const application = launchApplication({
      userData,
      settings,
      env: { TORVAN_HEADLESS: '1' },
      stdio: 'pipe',
    });
    const exit = once(application, 'exit');
    try {
      const log = () => readFileSync(join(userData, 'logs/main.log'), 'utf8');
      await expect.poll(() => log()).toContain('auth_window_opened');
      expect(readFileSync(`/proc/${application.pid}/environ`, 'utf8')).not.toContain('secret-key');
      expect(globSync('**/DevToolsActivePort', { cwd: userData })).toEqual([]);
    } finally {
      application.kill('SIGTERM');
      await exit;
      await rm(userData, { recursive: true, force: true, maxRetries: 10 });
    }
  },
);

onChromium('a browser that does not start is explained where the application was started', async () => {
  const userData = mkdtempSync(join(tmpdir(), 'torvan-application-'));
  const settings = { apiBaseUrl: 'http://127.0.0.1:9', autoUpdateEnabled: false };
  const env = { TORVAN_CHROMIUM: join(userData, 'missing') };
  const application = launchApplication({ userData, settings, env, stdio: 'pipe' });
  const exit = once(application, 'exit');
  const errors = await text(application.stderr as Readable);
  expect(errors).toMatch(/^Chromium did not start: .*missing/m);
  expect(await exit).toEqual([1, null]);
  await rm(userData, { recursive: true, force: true, maxRetries: 10 });
});
