import { once } from 'node:events';
import { BrowserWindow } from 'electron';
import { beforeAll, expect, test, vi } from 'vitest';
import { foreignSite, openTestPage, withPages } from '../testing/open-test-page.ts';
import { withBrowser } from '../testing/with-browser.ts';

withBrowser();
withPages();

const { requested } = foreignSite;
let foreign: string;

beforeAll(() => {
  foreign = foreignSite.address;
});

test('a page leaves only where its guards let it', async () => {
  const page = await openTestPage();
  const events: string[] = [];
  const names = ['did-start-navigation', 'will-navigate', 'will-redirect', 'did-navigate'] as const;
  for (const name of names)
    page.on(name as 'will-navigate', (event, url) =>
      events.push(`${name} ${(event.url ?? url).replace(foreign, '')}`),
    );
  const refuse = (event: { preventDefault(): void }) => event.preventDefault();

  page.on('will-navigate', refuse);
  await page.executeJavaScript(`location.href = '${foreign}/away'`);
  await expect.poll(() => events).toEqual(['did-start-navigation /away', 'will-navigate /away']);
  await expect.poll(() => page.isLoading()).toBe(false);
  page.off('will-navigate', refuse);

  page.on('will-redirect', refuse);
  await page.executeJavaScript(`location.href = '${foreign}/redirect'`);
  await expect.poll(() => events.at(-1)).toBe('will-redirect /elsewhere');
  expect(await page.executeJavaScript('document.title')).toBe('/plain.html');
  page.off('will-redirect', refuse);

  events.length = 0;
  page.on('will-navigate', refuse);
  await page.executeJavaScript(`location.href = 'app://other/page.html'`);
  await page.executeJavaScript(`location.href = 'mailto:a@b.example'`);
  await expect
    .poll(() => events)
    .toEqual(['will-navigate app://other/page.html', 'will-navigate mailto:a@b.example']);
  page.off('will-navigate', refuse);

  events.length = 0;
  await page.executeJavaScript(`location.hash = 'part'`);
  await expect.poll(() => events).toEqual(['did-start-navigation app://local/plain.html#part']);
  await page.loadURL(`${foreign}/there`);
  expect(events.slice(1)).toEqual(['did-start-navigation /there', 'did-navigate /there']);
  expect(page.getURL()).toBe(`${foreign}/there`);
});

test('a window that a page opens is the application’s to decide', async () => {
  const page = await openTestPage();
  const asked: string[] = [];
  page.setWindowOpenHandler(({ url }) => {
    asked.push(url);
    return { action: 'deny' };
  });
  const addresses = [`${foreign}/new`, `${foreign}/other`, 'mailto:a@b.example'];
  for (const [index, address] of addresses.entries())
    await page.executeJavaScript(`open('${address}', '', '${index === 1 ? 'noopener' : ''}'); 0`, true);
  await expect.poll(() => asked).toEqual(addresses);
  expect(BrowserWindow.getAllWindows()).toHaveLength(1);

  page.setWindowOpenHandler(() => ({ action: 'allow' }));
  await page.executeJavaScript(`open('app://local/opened.html'); 0`);
  await expect.poll(() => BrowserWindow.getAllWindows()).toHaveLength(2);
  const opened = BrowserWindow.getFocusedWindow()?.webContents;
  await expect.poll(() => opened?.getTitle()).toBe('/opened.html');
  expect(await opened?.executeJavaScript('typeof bridge')).toBe('undefined');
  expect(requested).not.toContain('/new');
  expect(requested).not.toContain('/other');
});

test.each([
  ['nobody answers', 'http://127.0.0.1:1/', { errno: -312, code: 'ERR_UNSAFE_PORT' }],
  ['the name is unknown', 'http://unknown.invalid/', { errno: -105, code: 'ERR_NAME_NOT_RESOLVED' }],
])('a page tells why it did not load: %s', async (_name, url, reason) => {
  const page = await openTestPage();
  const failed = once(page, 'did-fail-load');
  const finished = vi.fn();
  page.on('did-finish-load', finished);
  await expect(page.loadURL(url)).rejects.toMatchObject({ ...reason, url });
  expect((await failed).slice(1)).toEqual([reason.errno, reason.code, url, true]);
  expect(finished).not.toHaveBeenCalled();
});

test('a window closes unless its page objects, and the application has the last word', async () => {
  const page = await openTestPage();
  const window = BrowserWindow.fromWebContents(page);
  await page.executeJavaScript(`onbeforeunload = () => false; 0`, true);
  const events: string[] = [];
  window?.on('close', () => events.push('close'));
  page.on('will-prevent-unload', () => events.push('will-prevent-unload'));
  window?.close();
  await expect.poll(() => events).toEqual(['close', 'will-prevent-unload']);
  expect(window?.isDestroyed()).toBe(false);
  page.on('will-prevent-unload', (event) => event.preventDefault());
  window?.close();
  await expect.poll(() => window?.isDestroyed()).toBe(true);
  for (const call of [() => page.getURL(), () => page.send('late'), () => window?.show()])
    expect(call).toThrow('Object has been destroyed');
});
