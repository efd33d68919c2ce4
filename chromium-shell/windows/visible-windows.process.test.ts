import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { connectToShell, type RemoteShell } from '#e2e/shell/remote.ts';
import { hasDisplayPrograms } from '#scripts/lib/test-programs.ts';
import { attachTo } from '#scripts/running/attach.ts';
import { Display } from '../testing/display.ts';
import { RunningApplication } from '../testing/start-application.ts';

const folder = mkdtempSync(path.join(tmpdir(), 'chromium-shell-'));
let display: Display;
let application: RunningApplication;
let shell: RemoteShell;
let browser: Browser;
let page: Page;

const onDisplay = test.skipIf(!hasDisplayPrograms());

beforeAll(async () => {
  if (!hasDisplayPrograms()) return;
  display = await Display.start();
  application = new RunningApplication(folder, [], { DISPLAY: display.name, TORVAN_HEADLESS: '' });
  await application.hear('loaded');
  shell = await connectToShell(folder);
  browser = await attachTo(folder, AbortSignal.timeout(60_000));
  page = browser.contexts()[0]?.pages()[0] as Page;
  await display.untilActive('Page');
});

beforeEach(() => {
  if (application) application.told.length = 0;
});

afterAll(async () => {
  application?.process.kill('SIGKILL');
  display?.stop();
  await rm(folder, { recursive: true, force: true, maxRetries: 10 });
});

onDisplay('every key that is typed arrives, in its order', async () => {
  const field = page.locator('#text');
  await field.focus();
  const text = 'The quick brown fog jumps over 13 lazy dogs, @home. '.repeat(4);
  await display.type(text);
  await expect.poll(() => field.inputValue()).toBe(text);
  await display.press('x');
  await display.press('b');
  await expect.poll(() => field.inputValue()).toBe(`${text}b`);
});

onDisplay("Chromium's own keys leave a page alone, as on Electron", async () => {
  await page.evaluate('stays = true');
  await display.press('F5', 'ctrl+r', 'F7', 'alt+Left', 'ctrl+t', 'ctrl+n', 'a');
  await application.hear('key', 'a');
  expect([await page.evaluate('stays'), await display.activeTitle()]).toEqual([true, 'Page']);
  expect(await shell.windows()).toHaveLength(1);
});

onDisplay("the application's menu stands above the page, for the mouse and for keys", async () => {
  const isBusy = async () => (await shell.menu('application'))[0]?.submenu[1]?.checked;
  const field = page.locator('#text');
  await field.focus();
  await display.press('Alt_L', 'Down', 'Return');
  await expect.poll(isBusy).toBe(true);

  const { x, y } = (await page.evaluate(
    '({ x: screenX, y: screenY + outerHeight - innerHeight })',
  )) as Record<'x' | 'y', number>;
  await display.click(x + 24, y + 14);
  await display.press('Down', 'Down', 'Return');
  await expect.poll(isBusy).toBe(false);
  // The keyboard has stayed where it was.
  await display.type('typed');
  await expect.poll(() => field.inputValue()).toMatch(/typed$/);
});

onDisplay('a reload by the developer tools closes nothing', async () => {
  await page.evaluate('stays = true');
  const tools = await page.context().newCDPSession(page);
  await tools.send('Page.reload');
  await expect.poll(() => page.evaluate('typeof stays')).toBe('undefined');
  expect(await shell.windows()).toHaveLength(1);
});

onDisplay('the user closes a window, unless the application or the page objects', async () => {
  // Neither tabs nor an address bar take any of its height.
  expect(await page.evaluate('[innerWidth, innerHeight]')).toEqual([800, 600]);
  page.on('dialog', () => {});

  await shell.clickMenuItem('application', 'Test', 'Busy');
  await display.press('alt+F4');
  await application.hear('close');
  expect(await shell.windows()).toHaveLength(1);

  await shell.clickMenuItem('application', 'Test', 'Busy');
  await page.evaluate('onbeforeunload = () => false; 0');
  await display.press('alt+F4');
  await application.hear('will-prevent-unload');
  expect(await shell.windows()).toHaveLength(1);

  await page.evaluate('onbeforeunload = null');
  await display.press('alt+F4');
  await application.hear('closed');
  await expect.poll(() => application.since('closed')).toEqual(['closed', 'window-all-closed']);

  await browser.close();
  application.process.kill('SIGTERM');
  expect(await application.exitCode()).toBe(0);
});
