import { BrowserWindow, type WebContents } from 'electron';
import { expect, test } from 'vitest';
import { runningBrowser } from '../browser/running-browser.ts';
import { openTestPage, withPages } from '../testing/open-test-page.ts';
import { withBrowser } from '../testing/with-browser.ts';

withBrowser();
withPages();

const untilClosed = () => expect.poll(() => BrowserWindow.getAllWindows()).toEqual([]);

test('whoever waits for a page learns that it does not come', async () => {
  const page = await openTestPage();
  await expect(page.loadURL('app://local/stopping.html')).rejects.toMatchObject({ code: 'ERR_ABORTED' });
  expect(page.isLoading()).toBe(false);
  const loading = page.loadURL('app://local/endless.html');
  await expect.poll(() => page.getURL()).toBe('app://local/endless.html');
  page.forcefullyCrashRenderer();
  await expect(loading).rejects.toMatchObject({ code: 'ERR_ABORTED' });
  expect(page.isLoading()).toBe(false);
  for (const question of [() => page.executeJavaScript('1'), () => page.capturePage()])
    await expect(question()).rejects.toThrow('The page has crashed');
});

test('scripts wait for the page that is on its way', async () => {
  const page = await openTestPage();
  void page.loadURL('app://local/other.html');
  expect(await page.executeJavaScript('document.title')).toBe('/other.html');
  page.reload();
  expect(page.isLoading()).toBe(true);
  expect(await page.executeJavaScript('document.title')).toBe('/other.html');
});

test('what a page still says at its end brings no window back', async () => {
  const page = await openTestPage();
  BrowserWindow.getFocusedWindow()?.destroy();
  page.emit('focus');
  expect(BrowserWindow.getAllWindows()).toEqual([]);
});

test.each<[string, (page: WebContents) => unknown]>([
  ['closes itself', (page) => page.executeJavaScript('close()')],
  ['crashes', (page) => page.forcefullyCrashRenderer()],
  ['opens another and closes that at once', (page) => page.executeJavaScript('open("a").close(); 0')],
  ['goes elsewhere', (page) => page.loadURL('app://local/other.html')],
])('the window of a page that %s can be closed', async (_name, act) => {
  const page = await openTestPage();
  // The answer may go with the page.
  Promise.resolve(act(page)).catch(() => {});
  BrowserWindow.getAllWindows()[0]?.close();
  await untilClosed();
});

test('whoever waits for a window learns that Chromium has died while it opened', async () => {
  const { chromium } = await runningBrowser();
  await openTestPage();
  const loading = new BrowserWindow({ webPreferences: { partition: 'persist:test' } }).loadURL(
    'app://local/',
  );
  chromium.devTools.send('Browser.crash').catch(() => {});
  await expect(loading).rejects.toThrow('The browser has closed');
});
