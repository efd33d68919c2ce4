import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { BrowserWindow, shell, type WebContents } from 'electron';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { withBrowser } from '#chromium-shell/testing/with-browser.ts';
import { config } from '#shared/ipc/namespaces/config.ts';
import { scopeGroup } from '#shared/ipc/namespaces/scope-group.ts';
import { bindIpcHandlers } from '../ipc/bind-handlers.ts';
import { IpcRegistrar } from '../ipc/registrar.ts';
import { createRealWindows } from './testing/real-windows.ts';
import type { WindowManager } from './window-manager.ts';

withBrowser();

const foreignRequests: string[] = [];
const foreignSite = createServer((request, response) => {
  foreignRequests.push([request.url, request.headers.cookie].filter(Boolean).join(' with '));
  response.writeHead(200, { 'content-type': 'text/html' }).end('<title>Foreign</title>');
});
let foreign: string;
let windowManager: WindowManager;

beforeAll(async () => {
  foreignSite.listen(0, '127.0.0.1');
  await once(foreignSite, 'listening');
  foreign = `http://127.0.0.1:${(foreignSite.address() as AddressInfo).port}`;

  windowManager = await createRealWindows();
  const handlers = bindIpcHandlers(config, { get: (_event, key) => `value of ${key}`, set: () => {} });
  const groups = bindIpcHandlers(scopeGroup, { listGroups: () => [] } as never);
  new IpcRegistrar(windowManager).autoRegisterAllIPCs([handlers, groups], String);
});

afterAll(() => {
  foreignSite.close();
  foreignSite.closeAllConnections();
});

async function openWorkspace(): Promise<WebContents> {
  const { webContents } = windowManager.createWindow('workspace');
  await once(webContents, 'did-finish-load');
  return webContents;
}

test('a page can call the main process and receive its events', async () => {
  const page = await openWorkspace();
  const answer = await page.executeJavaScript(`torvan.config.get('language')`);
  expect(answer).toEqual({ ok: true, data: 'value of language' });

  await page.executeJavaScript(
    `heard = new Promise((resolve) => torvan.config.setListener('changed', resolve)); 0`,
  );
  windowManager.broadcastToWindows((senders) => senders.config.changed({ key: 'language', value: 'en' }));
  expect(await page.executeJavaScript('heard')).toEqual({ key: 'language', value: 'en' });
});

test('a page has the messages of the window that it was opened in, whatever it shows later', async () => {
  const { webContents: page } = windowManager.createWindow('auth');
  await once(page, 'did-finish-load');
  const loaded = once(page, 'did-finish-load');
  await page.executeJavaScript(`location.href = './workspace.html'; 0`);
  await loaded;
  expect(await page.executeJavaScript('document.title')).toBe('workspace');
  const call = (method: string) => page.executeJavaScript(`torvan.${method}`);
  expect(await call(`scopeGroup.listGroups(1)`)).toMatchObject({ ok: false });
  expect(await call(`config.get('language')`)).toMatchObject({ ok: true });

  await page.executeJavaScript(`heard = [];
    torvan.scopeGroup.setListener('groupsChanged', () => heard.push('groups'));
    told = new Promise((resolve) => torvan.config.setListener('changed', resolve)); 0`);
  windowManager.broadcastToWindows(({ scopeGroup, config }) => {
    scopeGroup.groupsChanged(1, []);
    config.changed({ key: 'language', value: 'en' });
  });
  await page.executeJavaScript('told');
  expect(await page.executeJavaScript('heard')).toEqual([]);
});

test.each([
  ['an empty page', `frame.src = 'about:blank'`],
  ['a page of its own making', `frame.srcdoc = '<p>text</p>'`],
])('a frame inside a page that shows %s has no bridge', async (_name, fill) => {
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
])('navigation %s is prevented', async (_name, leave) => {
  foreignRequests.length = 0;
  const page = await openWorkspace();
  const refused = vi.fn();
  page.on('will-navigate', (event) => refused(event.defaultPrevented));
  await page.executeJavaScript(`${leave(`${foreign}/away`)}; 0`);
  await expect.poll(() => refused).toHaveBeenCalledWith(true);
  expect(await page.executeJavaScript('document.title')).toBe('workspace');
  expect(foreignRequests).toEqual([]);
});

test('web links open in the browser, not in a new window', async () => {
  const openExternal = vi.spyOn(shell, 'openExternal').mockResolvedValue();
  const page = await openWorkspace();
  await page.executeJavaScript(`open('${foreign}/new'); open('./auth.html'); 0`, true);
  await expect.poll(() => openExternal.mock.calls).toEqual([[`${foreign}/new`]]);
  expect(BrowserWindow.getAllWindows()).toHaveLength(1);
});

test("a user's HTML document can run scripts but has no bridge and no network access", async () => {
  foreignRequests.length = 0;
  const openExternal = vi.spyOn(shell, 'openExternal').mockResolvedValue();
  const page = await openWorkspace();
  const html = `<p>Report</p><img src="${foreign}/image">
    <script>open('${foreign}/window'); fetch('${foreign}/fetch').catch(() => {}); try { text = parent.document.title } catch { text = 'apart' }</script>`;
  const bridgeScript = `parent.postMessage([document.querySelector('p').textContent, text, typeof torvan], '*');
    location.href = '${foreign}/away?' + document.body.textContent;`;
  const seen = await page.executeJavaScript(`
    const frame = document.createElement('iframe');
    Object.assign(frame, { sandbox: 'allow-scripts', src: 'app://html-document/viewer' });
    frame.onload = () =>
      frame.contentWindow.postMessage(${JSON.stringify({ type: 'torvan:html-document', html, bridgeScript })}, '*');
    document.body.append(frame);
    Promise.all([
      new Promise((resolve) => addEventListener('message', ({ data }) => resolve(data))),
      new Promise((resolve) => addEventListener('securitypolicyviolation', (event) => resolve(event.effectiveDirective))),
    ])`);
  expect(seen).toEqual([['Report', 'apart', 'undefined'], 'frame-src']);
  expect(foreignRequests).toEqual([]);
  expect(openExternal).not.toHaveBeenCalled();
});

test("injected markup can't reach other sites, not even through the proxy", async () => {
  foreignRequests.length = 0;
  const page = await openWorkspace();
  const address = (name: string) => `./proxy?url=${encodeURIComponent(`${foreign}/${name}`)}`;
  const markup = `<img src="${address('image')}"><video src="${address('video')}"></video>
    <link rel="stylesheet" href="${address('style')}"><iframe src="${address('frame')}"></iframe>
    <style>@font-face { font-family: f; src: url('${address('font')}') } i { font-family: f }</style><i>text</i>`;
  const refused = await page.executeJavaScript(`new Promise((resolve) => {
    const directives = new Set();
    addEventListener('securitypolicyviolation', ({ effectiveDirective }) => {
      if (directives.add(effectiveDirective).size === 5) resolve([...directives].sort());
    });
    document.body.innerHTML = ${JSON.stringify(markup)};
  })`);
  expect(refused).toEqual(['font-src', 'frame-src', 'img-src', 'media-src', 'style-src-elem']);
  // What the page's own script fetches there goes without the sign-in.
  await page.session.cookies.set({ url: foreign, name: 'access_token', value: 'abc' });
  await page.executeJavaScript(`fetch('${address('by-script')}').then(({ status }) => status)`);
  expect(foreignRequests).toEqual(['/by-script']);
});

test('pages may write to the clipboard, but have no camera, microphone or location', async () => {
  const page = await openWorkspace();
  const states = await page.executeJavaScript(
    `Promise.all(['clipboard-write', 'clipboard-read', 'camera', 'microphone', 'geolocation', 'notifications']
      .map(async (name) => (await navigator.permissions.query({ name })).state))`,
  );
  expect(states).toEqual(['granted', ...Array(5).fill('denied')]);
});
