import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { connectToShell } from '#e2e/shell/remote.ts';
import { attachTo } from '#scripts/running/attach.ts';
import { RunningApplication } from '../testing/start-application.ts';
import { hasDisplayProgram, startDisplay } from '../testing/start-display.ts';

test.skipIf(!hasDisplayProgram)(
  'the user closes a visible window, unless the application or the page objects',
  async () => {
    const folder = mkdtempSync(path.join(tmpdir(), 'chromium-shell-'));
    const display = await startDisplay();
    const application = new RunningApplication(folder, [], { DISPLAY: display.name, TORVAN_HEADLESS: '' });
    onTestFinished(() => {
      application.process.kill('SIGKILL');
      display.process.kill();
      rmSync(folder, { recursive: true, force: true });
    });
    await application.hear('loaded');
    const shell = await connectToShell(folder);
    const browser = await attachTo(folder, AbortSignal.timeout(60_000));
    const [page] = browser.contexts()[0]?.pages() ?? [];
    // Neither tabs nor an address bar take any of its height.
    expect(await page?.evaluate('[innerWidth, innerHeight]')).toEqual([800, 600]);
    page?.on('dialog', () => {});

    await shell.clickMenuItem('application', 'Test', 'Busy');
    void page?.close({ runBeforeUnload: true });
    await application.hear('close');
    expect(await shell.windows()).toHaveLength(1);

    await shell.clickMenuItem('application', 'Test', 'Busy');
    await page?.evaluate('onbeforeunload = () => false; 0');
    void page?.close({ runBeforeUnload: true });
    await application.hear('will-prevent-unload');
    expect(await shell.windows()).toHaveLength(1);

    await page?.evaluate('onbeforeunload = null');
    void page?.close({ runBeforeUnload: true });
    await application.hear('closed');
    await expect.poll(() => application.since('closed')).toEqual(['closed', 'window-all-closed']);

    application.process.kill('SIGTERM');
    expect(await application.exitCode()).toBe(0);
  },
);
