import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { BrowserWindow, type IpcMainInvokeEvent, ipcMain, session, type WebContents } from 'electron';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { withBrowser } from '../testing/with-browser.ts';

withBrowser();

const PARTITION = 'persist:test';
const folder = mkdtempSync(path.join(tmpdir(), 'preload-'));
const preload = path.join(folder, 'preload.cjs');
const bodies: Record<string, string> = {
  '/frames.html': '<iframe src="plain.html"></iframe>',
  '/talking.html': '<script>parent.postMessage(document.title, "*")</script>',
};
const requested: string[] = [];
const foreignSite = createServer((request, response) => {
  requested.push(request.url ?? '');
  const isRedirect = request.url === '/redirect';
  response.writeHead(isRedirect ? 302 : 200, { 'content-type': 'text/html', location: '/elsewhere' });
  response.end('<title>Foreign</title>');
});
let foreign: string;

beforeAll(async () => {
  writeFileSync(
    preload,
    `const { contextBridge, ipcRenderer, webUtils } = require('electron');
     contextBridge.exposeInMainWorld('bridge', {
       platform: process.platform,
       invoke: (...args) => ipcRenderer.invoke(...args),
       listen(channel, callback) {
         const listener = (_event, ...args) => callback(...args);
         ipcRenderer.on(channel, listener);
         return () => { ipcRenderer.removeListener(channel, listener); };
       },
       pathOf: (file) => webUtils.getPathForFile(file),
     });`,
  );
  session.fromPartition(PARTITION).protocol.handle('app', ({ url }) => {
    const { pathname } = new URL(url);
    const headers = {
      'content-type': 'text/html',
      'content-security-policy': "default-src 'self' 'unsafe-inline'; frame-src 'self' app://other",
    };
    return new Response(`<!doctype html><title>${pathname}</title>${bodies[pathname] ?? ''}`, { headers });
  });
  foreignSite.listen(0, '127.0.0.1');
  await once(foreignSite, 'listening');
  foreign = `http://127.0.0.1:${(foreignSite.address() as AddressInfo).port}`;
});

afterEach(() => {
  ipcMain.removeHandler('call');
});

afterAll(() => {
  foreignSite.close();
  foreignSite.closeAllConnections();
  rmSync(folder, { recursive: true });
});

async function openPage(url = 'app://local/plain.html'): Promise<WebContents> {
  const { webContents } = new BrowserWindow({ webPreferences: { partition: PARTITION, preload } });
  await webContents.loadURL(url);
  return webContents;
}

test('a page sees what the preload script exposes, frozen, and nothing else of it', async () => {
  const page = await openPage();
  expect([page.getURL(), page.getTitle()]).toEqual(['app://local/plain.html', '/plain.html']);
  const seen = await page.executeJavaScript(`[
    bridge.platform, Object.isFrozen(bridge), typeof tellMainProcess, typeof require, typeof process
  ]`);
  expect(seen).toEqual([process.platform, true, 'undefined', 'undefined', 'undefined']);
});

test('calls carry what can be cloned, both ways, and name their document', async () => {
  const page = await openPage();
  const received: unknown[] = [];
  ipcMain.handle('call', ({ senderFrame, sender }: IpcMainInvokeEvent, ...args) => {
    received.push(senderFrame?.url, senderFrame?.parent, sender === page, args);
    return { when: new Date(5), bytes: new Uint8Array([1, 2]), nothing: undefined };
  });
  const answer = await page.executeJavaScript(`
    bridge.invoke('call', undefined, new Map([[1, { a: [undefined, 2n] }]]), undefined)
      .then(({ when, bytes, ...rest }) => [when.getTime(), bytes instanceof Uint8Array, bytes[1], 'nothing' in rest])`);
  expect(answer).toEqual([5, true, 2, true]);
  const args = [undefined, new Map([[1, { a: [undefined, 2n] }]]), undefined];
  expect(received).toEqual(['app://local/plain.html', null, true, args]);
});

test.each([
  ['a failed handler', `bridge.invoke('call')`, "Error invoking remote method 'call': Error: refused"],
  ['no handler', `bridge.invoke('none')`, "No handler registered for 'none'"],
  ['what cannot be cloned', `bridge.invoke('call', () => 1)`, 'could not be cloned'],
])('%s fails the call', async (_name, call, message) => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const page = await openPage();
  ipcMain.handle('call', () => {
    throw new Error('refused');
  });
  await expect(page.executeJavaScript(call)).rejects.toThrow(message);
});

test('a page hears events until it stops listening', async () => {
  const page = await openPage();
  await page.executeJavaScript(`heard = []; stop = bridge.listen('news', (...args) => heard.push(args)); 0`);
  page.send('news', 'a', { b: undefined });
  expect(await page.executeJavaScript(`heard`)).toEqual([['a', {}]]);
  await page.executeJavaScript(`stop()`);
  page.send('news', 'late');
  expect(await page.executeJavaScript(`heard.length`)).toBe(1);
  expect(() => page.send('news', () => {})).toThrow('could not be cloned');
});

test('a page that stands still for an answer misses no event', async () => {
  const page = await openPage();
  await page.executeJavaScript(`heard = []; bridge.listen('news', (text) => heard.push(text)); 0`);
  const question = page.executeJavaScript(`bridge.pathOf(new File([], 'a')); 0`);
  for (const text of ['one', 'two']) page.send('news', text);
  await question;
  page.send('news', 'three');
  await expect.poll(() => page.executeJavaScript('heard')).toEqual(['one', 'two', 'three']);
});

test('a frame inside a page has no bridge, a foreign document in the window has one and says what it is', async () => {
  const framed = await openPage('app://local/frames.html');
  expect(await framed.executeJavaScript(`typeof frames[0].bridge + frames[0].document.title`)).toBe(
    'undefined/plain.html',
  );
  const page = await openPage(foreign);
  ipcMain.handle('call', ({ senderFrame }) => senderFrame?.url);
  expect(await page.executeJavaScript(`bridge.invoke('call')`)).toBe(`${foreign}/`);
});

test.each(['', 'sandbox="allow-scripts"'])(
  'a page embeds other origins of the application %s',
  async (attribute) => {
    const page = await openPage();
    const message = page.executeJavaScript(`new Promise((resolve) => {
    addEventListener('message', ({ data, source }) => resolve([data, source === frames[0]]));
    document.body.innerHTML = '<iframe ${attribute} src="app://other/talking.html"></iframe>';
  })`);
    expect(await message).toEqual(['/talking.html', true]);
  },
);

test('a page leaves only where its guards let it', async () => {
  const page = await openPage();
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
  const page = await openPage();
  const asked: string[] = [];
  page.setWindowOpenHandler(({ url }) => {
    asked.push(url);
    return { action: 'deny' };
  });
  await page.executeJavaScript(`open('${foreign}/new'), open('mailto:a@b.example'); 0`, true);
  await expect.poll(() => asked).toEqual([`${foreign}/new`, 'mailto:a@b.example']);
  expect(BrowserWindow.getAllWindows()).toHaveLength(1);
  expect(requested).not.toContain('/new');

  page.setWindowOpenHandler(() => ({ action: 'allow' }));
  await page.executeJavaScript(`open('app://local/opened.html'); 0`);
  await expect.poll(() => BrowserWindow.getAllWindows()).toHaveLength(2);
  const opened = BrowserWindow.getFocusedWindow()?.webContents;
  await expect.poll(() => opened?.getTitle()).toBe('/opened.html');
  expect(await opened?.executeJavaScript('typeof bridge')).toBe('undefined');
});

test('tells what the page prints', async () => {
  const page = await openPage();
  const printed = once(page, 'console-message');
  await page.executeJavaScript(`console.warn('[SYNC] failed', 3, {}, 'at ' + location.href); 0`);
  // The address by which Chromium loads the page holds the secret that lets it in.
  const message = `[SYNC] failed 3 Object at ${page.getURL()}`;
  expect((await printed)[0]).toEqual({ level: 'warning', message });
});

test('a crashed page is reported and can be loaded again', async () => {
  const page = await openPage();
  const crashed = once(page, 'render-process-gone');
  page.forcefullyCrashRenderer();
  expect((await crashed)[1]).toMatchObject({ reason: 'crashed' });
  expect(page.isCrashed()).toBe(true);
  await page.loadURL('app://local/plain.html');
  expect([page.isCrashed(), await page.executeJavaScript('typeof bridge')]).toEqual([false, 'object']);
});
