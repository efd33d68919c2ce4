import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { type IpcMainInvokeEvent, ipcMain, type WebContents } from 'electron';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { foreignSite, openTestPage, withPages } from '../testing/open-test-page.ts';
import { withBrowser } from '../testing/with-browser.ts';

withBrowser();
withPages();

const folder = mkdtempSync(path.join(tmpdir(), 'preload-'));
const preload = path.join(folder, 'preload.cjs');

beforeAll(() => {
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
});

afterEach(() => {
  ipcMain.removeHandler('call');
});

afterAll(() => {
  rmSync(folder, { recursive: true });
});

const openPage = (url?: string): Promise<WebContents> => openTestPage(url, preload);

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
  const page = await openPage(foreignSite.address);
  ipcMain.handle('call', ({ senderFrame }) => senderFrame?.url);
  expect(await page.executeJavaScript(`bridge.invoke('call')`)).toBe(`${foreignSite.address}/`);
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

test('tells what the page prints', async () => {
  const page = await openPage();
  const printed = once(page, 'console-message');
  await page.executeJavaScript(`console.warn('[SYNC] failed', 3, {}, 'at ' + location.href); 0`);
  // The address by which Chromium loads the page holds the secret that lets it in.
  const message = `[SYNC] failed 3 Object at ${page.getURL()}`;
  expect((await printed)[0]).toMatchObject({ level: 'warning', message });

  const thrown = once(page, 'console-message');
  await page.executeJavaScript(`
    const script = document.createElement('script');
    script.textContent = '\\n\\nmissing()';
    document.head.append(script); 0`);
  expect((await thrown)[0]).toMatchObject({
    level: 'error',
    message: 'Uncaught ReferenceError: missing is not defined',
    lineNumber: 3,
  });
});

test('a page is printed and pictured as it is shown', async () => {
  const page = await openPage();
  await page.executeJavaScript(
    `document.body.innerHTML = '<div style="height: 5000px">Printed</div>'; scrollTo(0, 9); 0`,
  );
  const pdf = (await page.printToPDF({ pageSize: 'A4', landscape: true })).toString('latin1');
  expect(pdf).toMatch(/^%PDF-/);
  expect(/MediaBox ?\[0 0 (\d+)[\d.]* (\d+)/.exec(pdf)?.slice(1)).toEqual(['842', '595']);
  await expect(page.printToPDF({ pageSize: 'A99' as 'A4' })).rejects.toThrow('Invalid pageSize');
  const picture = await page.capturePage({ x: 0, y: 0, width: 30, height: 20 });
  expect(picture.getSize()).toEqual({ width: 30, height: 20 });
  expect((await page.capturePage()).getSize()).toEqual({ width: 800, height: 600 });
  expect(() => page.startDrag({ file: preload, icon: '' })).toThrow('icon');
  page.startDrag({ file: preload, icon: picture });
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
