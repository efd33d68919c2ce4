import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { BrowserWindow, shell, type WebContents } from 'electron';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { withBrowser } from '#chromium-shell/testing/with-browser.ts';
import { buildPreload } from '#scripts/lib/build.ts';
import { bindIpcHandlers } from '#shared/ipc/contract.ts';
import { ipcContractRegistry } from '#shared/ipc/registry.ts';
import { productionSettings } from '#shared/settings/build-settings.ts';
import { IpcRegistrar } from '../ipc/registrar.ts';
import { AppProtocolService } from '../protocol/app-protocol-service.ts';
import { WindowManager } from './window-manager.ts';

withBrowser();

const folder = mkdtempSync(path.join(tmpdir(), 'bridge-reach-'));
const foreignRequests: string[] = [];
const foreignSite = createServer((request, response) => {
  foreignRequests.push(request.url ?? '');
  response.writeHead(200, { 'content-type': 'text/html' }).end('<title>Foreign</title>');
});
let foreign: string;
let windowManager: WindowManager;

beforeAll(async () => {
  foreignSite.listen(0, '127.0.0.1');
  await once(foreignSite, 'listening');
  foreign = `http://127.0.0.1:${(foreignSite.address() as AddressInfo).port}`;

  await buildPreload(folder);
  for (const page of ['workspace', 'auth'])
    writeFileSync(path.join(folder, `${page}.html`), `<title>${page}</title>`);
  await new AppProtocolService({ rendererDistPath: folder, settings: productionSettings }).init();
  const config = bindIpcHandlers(ipcContractRegistry.config, { get: (key: string) => `value of ${key}` });
  new IpcRegistrar().autoRegisterAllIPCs({ config });
  windowManager = new WindowManager({
    preloadPath: path.join(folder, 'preload.cjs'),
    sessionPartition: productionSettings.sharedSessionPartition,
    attachShortcuts: () => {},
  });
});

afterAll(() => {
  foreignSite.close();
  foreignSite.closeAllConnections();
  rmSync(folder, { recursive: true });
});

async function openWorkspace(): Promise<WebContents> {
  const { webContents } = windowManager.createWindow('workspace');
  await once(webContents, 'did-finish-load');
  return webContents;
}

test('a page of the application calls and hears the main process', async () => {
  const page = await openWorkspace();
  const answer = await page.executeJavaScript(`torvan.config.get('language')`);
  expect(answer).toEqual({ ok: true, data: 'value of language' });

  await page.executeJavaScript(
    `heard = new Promise((resolve) => torvan.config.setListener('changed', resolve)); 0`,
  );
  windowManager.broadcastToWindows((senders) => senders.config.changed({ key: 'k', value: 1 }));
  expect(await page.executeJavaScript('heard')).toEqual({ key: 'k', value: 1 });
});

test.each([
  ['an own page', `frame.src = './auth.html'`],
  ['an empty page', `frame.src = 'about:blank'`],
  ['a page of its own making', `frame.srcdoc = '<p>text</p>'`],
])('a frame inside a page, showing %s, has no bridge', async (_name, fill) => {
  const page = await openWorkspace();
  const bridge = await page.executeJavaScript(`new Promise((resolve) => {
    const frame = document.createElement('iframe');
    ${fill};
    frame.onload = () => resolve(typeof frame.contentWindow.torvan);
    document.body.append(frame);
  })`);
  expect(bridge).toBe('undefined');
});

test.each([
  ['by script', (url: string) => `location.href = '${url}'`],
  ['by a link', (url: string) => `Object.assign(document.createElement('a'), { href: '${url}' }).click()`],
  [
    'to a remote file read for it',
    (url: string) => `location.href = './proxy?url=' + encodeURIComponent('${url}')`,
  ],
])('a page that goes elsewhere %s stays where it is', async (_name, leave) => {
  foreignRequests.length = 0;
  const page = await openWorkspace();
  const refused = vi.fn();
  page.on('will-navigate', (event) => refused(event.defaultPrevented));
  await page.executeJavaScript(`${leave(`${foreign}/away`)}; 0`);
  await vi.waitFor(() => expect(refused).toHaveBeenCalledWith(true));
  expect(await page.executeJavaScript('document.title')).toBe('workspace');
  expect(foreignRequests).toEqual([]);
});

test('a page opens no window, and the browser shows what is on the web', async () => {
  const openExternal = vi.spyOn(shell, 'openExternal').mockResolvedValue();
  const page = await openWorkspace();
  await page.executeJavaScript(`open('${foreign}/new'); open('./auth.html'); 0`, true);
  await vi.waitFor(() => expect(openExternal.mock.calls).toEqual([[`${foreign}/new`]]));
  expect(BrowserWindow.getAllWindows()).toHaveLength(1);
});

test("a user's HTML document runs its scripts and reaches neither the bridge nor the network", async () => {
  foreignRequests.length = 0;
  const page = await openWorkspace();
  const html = `<p>Report</p><img src="${foreign}/image">
    <script>fetch('${foreign}/fetch').catch(() => {}); try { text = parent.document.title } catch { text = 'apart' }</script>`;
  const bridgeScript = `parent.postMessage([document.querySelector('p').textContent, text, typeof torvan], '*');
    location.href = '${foreign}/away?' + document.body.textContent;`;
  const seen = await page.executeJavaScript(`
    const frame = Object.assign(document.createElement('iframe'), { src: 'app://html-document/viewer' });
    frame.onload = () =>
      frame.contentWindow.postMessage(${JSON.stringify({ type: 'torvan:html-document', html, bridgeScript })}, '*');
    document.body.append(frame);
    Promise.all([
      new Promise((resolve) => addEventListener('message', ({ data }) => resolve(data))),
      new Promise((resolve) => addEventListener('securitypolicyviolation', (event) => resolve(event.effectiveDirective))),
    ])`);
  expect(seen).toEqual([['Report', 'apart', 'undefined'], 'frame-src']);
  expect(foreignRequests).toEqual([]);
});
