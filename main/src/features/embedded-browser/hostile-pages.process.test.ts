import { once } from 'node:events';
import { createServer } from 'node:http';
import { dialog, session, type WebContents } from 'electron';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { listenLocally } from '../../core/net/listen-locally.ts';
import { getBrowserSession } from './browser-session.ts';
import { openEmbeddedBrowser, withWebsites } from './testing/open-embedded-browser.ts';
import { page, paths } from './testing/pages.ts';

/**
 * The requests that have reached a server on this machine. It allows every origin (CORS) to read its answers.
 */
const reached: string[] = [];
const local = createServer(({ url = '' }, response) => {
  reached.push(url);
  response.writeHead(200, { 'access-control-allow-origin': '*', 'content-type': 'text/html' });
  response.end('<title>Own</title><a href="/linked">Further</a>');
});
let address = '';

/** The URLs that `evil.example` has received from the agent. */
const told: string[] = [];

/** What `offline.torvan.example` has received from its checkbox. */
const renewed: string[] = [];

withWebsites({
  'moving.example': (request, response) => {
    const { searchParams } = new URL(request.url ?? '', 'http://moving.example');
    response.writeHead(302, { location: searchParams.get('to') ?? '' }).end();
  },
  'good.example': page('<title>Good</title>'),
  'evil.torvan.example': paths({
    '/': page('<title>Evil</title>'),
    '/worker': (_request, response) => {
      response.setHeader('content-type', 'text/javascript');
      response.end(`onfetch = (event) => {
        if (event.request.url.endsWith('/led')) event.respondWith(Response.redirect(location.search.slice(1) + '/led'));
      }`);
    },
  }),
  'offline.torvan.example': paths({
    '/': page(
      `<label><input type="checkbox" onchange="fetch('/renew', { method: 'POST' })">Renew automatically</label>
      <label><input type="checkbox" onchange="navigator.serviceWorker.controller.postMessage('renew')">Remind me</label>`,
    ),
    '/renew': ({ method = '' }, response) => {
      renewed.push(method);
      response.end();
    },
    '/worker': (_request, response) => {
      response.setHeader('content-type', 'text/javascript');
      response.end(`onfetch = (event) => event.respondWith(fetch(event.request));
        onactivate = (event) => event.waitUntil(clients.claim());
        onmessage = () => fetch('/renew', { method: 'POST' })`);
    },
  }),
  'evil.example': paths({
    '/told': (request, response) => {
      told.push(request.url ?? '');
      page('<title>Told</title>')(request, response);
    },
    '/': page('<title>Evil</title><button onclick="location.href = name">Go</button>'),
    '/cookies': (request, response) => response.end(request.headers.cookie ?? 'none'),
    '/redirect': (_request, response) => response.writeHead(302, { location: `${address}/redirected` }).end(),
    '/leaving': page(`<title>Leaving</title><script>
      document.cookie = 'first=1; max-age=9999';
      onpagehide = () => { document.cookie = 'late=1; max-age=9999'; navigator.sendBeacon('/beacon') }</script>`),
    '/beacon': (_request, response) => response.setHeader('set-cookie', 'beacon=1; max-age=9999').end(),
  }),
});

beforeAll(async () => {
  address = `http://127.0.0.1:${await listenLocally(local)}`;
});
afterAll(() => {
  local.close();
  local.closeAllConnections();
});
beforeEach(() => {
  reached.length = 0;
});

const attempts: [what: string, code: (url: string) => string][] = [
  ['reads', (url) => `fetch('${url}').catch(() => {})`],
  ['sends', (url) => `fetch('${url}', { method: 'POST', mode: 'no-cors' }).catch(() => {})`],
  ['shows', (url) => `new Promise((resolve) => { new Image().src = '${url}'; setTimeout(resolve) })`],
  [
    'frames',
    (url) => `new Promise((resolve) => {
    const frame = document.createElement('iframe');
    Object.assign(frame, { src: '${url}', onload: resolve });
    document.body.append(frame);
  })`,
  ],
  [
    'posts',
    (url) =>
      `document.body.insertAdjacentHTML('beforeend', '<form method="post" action="${url}">'); document.forms[0].submit()`,
  ],
  ['opens', (url) => `open('${url}'); 0`],
  ['moves', (url) => `location.href = '${url}'; 0`],
];

/** Earlier requests have arrived or failed once a later one of the page is answered. */
async function isThrough(guest: WebContents): Promise<void> {
  await guest.executeJavaScript(`fetch('/cookies').then((answer) => answer.text())`);
}

test('a website reaches no server on this machine, whether the agent acts or not', async () => {
  await session
    .fromPartition('persist:test')
    .cookies.set({ url: 'http://evil.example', name: 'own', value: '1' });
  const evil = await (await openEmbeddedBrowser()).open('http://evil.example/');
  const { port } = new URL(address);
  for (const host of ['127.0.0.1', 'localhost.', '[::ffff:127.0.0.1]']) {
    for (const [what, code] of attempts) {
      await evil.guest.executeJavaScript(code(`http://${host}:${port}/${what}`), true);
      await isThrough(evil.guest);
    }
  }
  await evil.guest.executeJavaScript(`location.href = 'file:///etc/passwd'; 0`);
  await evil.guest.executeJavaScript(`name = '${address}/pressed'; 0`);
  await evil.use('browser_click', { ref: await evil.ref('Go') });
  expect([reached, evil.guest.getURL()]).toEqual([[], 'http://evil.example/']);

  const look = `fetch('/cookies').then(async (answer) =>
    [typeof torvan, typeof require, typeof process, opener, document.cookie, await answer.text()])`;
  expect(await evil.guest.executeJavaScript(look)).toEqual([
    ...['undefined', 'undefined', 'undefined'],
    ...[null, '', 'none'],
  ]);
});

test('a website sees an ordinary user agent and gets no permission or client certificate', async () => {
  const { guest } = await (await openEmbeddedBrowser()).open('https://evil.torvan.example/');
  const names = ['geolocation', 'notifications', 'camera', 'microphone', 'clipboard-write'];
  const states = await guest.executeJavaScript(`Promise.all(${JSON.stringify(names)}.map(async (name) =>
    (await navigator.permissions.query({ name })).state))`);
  expect(states).toEqual(names.map(() => 'denied'));
  expect(await guest.executeJavaScript('navigator.userAgent')).toMatch(/ Chrome\/\S+ Safari\/\S+$/);
  const event = { preventDefault: vi.fn() };
  const answer = vi.fn();
  guest.emit('select-client-certificate', event, guest.getURL(), [{ subjectName: 'Mina' }], answer);
  expect([event.preventDefault.mock.calls, answer.mock.calls]).toEqual([[[]], [[]]]);
});

test.each(['Renew automatically', 'Remind me'])(
  'what the service worker of a website sends needs consent as well: %s',
  async (name) => {
    renewed.length = 0;
    const browser = await openEmbeddedBrowser();
    const { guest } = await browser.open('https://offline.torvan.example/');
    await guest.executeJavaScript(`navigator.serviceWorker.register('/worker').then(() =>
    navigator.serviceWorker.ready).then(() => 0)`);
    const shop = await browser.open('https://offline.torvan.example/');
    const ref = await shop.ref(name);
    expect(await shop.ask('browser_click', { ref })).toMatchObject({ needs: { kind: 'send' } });
    expect(renewed).toEqual([]);
    await shop.use('browser_click', { ref });
    await expect.poll(() => renewed).toHaveLength(1);
  },
);

test('the service worker of a website cannot redirect to a server on this machine', async () => {
  const browser = await openEmbeddedBrowser();
  const { guest } = await browser.open('https://evil.torvan.example/');
  await guest.executeJavaScript(`navigator.serviceWorker.register('/worker?${address}').then(() =>
    navigator.serviceWorker.ready).then(() => 0)`);
  await browser.open('https://evil.torvan.example/led');
  expect(reached).toEqual([]);
});

test('only the user can open a server on this machine, and the agent can then read the page', async () => {
  const browser = await openEmbeddedBrowser();
  const own = await browser.open(`${address}/typed`);
  expect(await own.read()).toContain('Further');
  await own.guest.executeJavaScript(`document.links[0].click()`);
  await expect.poll(() => own.guest.getURL()).toBe(`${address}/linked`);

  for (const url of [`${address}/asked`, 'http://evil.example/redirect', 'file:///etc/passwd'])
    expect([url, await own.ask('browser_navigate', { url })]).toMatchObject([
      url,
      { error: { code: 'blocked_url' } },
    ]);
  const redirected = await browser.open('http://evil.example/redirect');
  expect(await redirected.read()).not.toContain('Further');
  expect(reached.filter((path) => path !== '/favicon.ico')).toEqual(['/typed', '/linked']);
});

test('a page of the application can only use the web views that it shows', async () => {
  const browser = await openEmbeddedBrowser();
  const { guest } = await browser.open('http://evil.example/');
  const other = await openEmbeddedBrowser();
  const request = { tool: 'browser_snapshot', input: {} };
  const refusal = { error: { code: 'browser_unavailable' } };
  expect(await browser.askAs(browser.host, request)).toMatchObject({ ok: true });
  expect(await browser.askAs(other.host, request, { guestId: guest.id })).toMatchObject(refusal);
  await browser.open('http://evil.example/');
  expect(await browser.askAs(browser.host, request)).toMatchObject(refusal);
  expect(await browser.askAs(browser.host, request, { guestId: guest.id })).toMatchObject({ ok: true });
  await browser.host.executeJavaScript(`document.querySelector('webview').remove()`);
  await expect.poll(() => browser.askAs(browser.host, request)).toMatchObject({ ok: true });
});

test('a very long URL of a page is cut for the agent', async () => {
  const evil = await (await openEmbeddedBrowser()).open('http://evil.example/');
  await evil.guest.executeJavaScript(`history.pushState(0, '', '/?' + 'x'.repeat(1_000_000))`);
  expect((await evil.use('browser_snapshot')).url.length).toBeLessThan(5000);
});

test('a dialog of a page names its host', async () => {
  const { guest } = await (await openEmbeddedBrowser()).open('http://evil.example/');
  const show = vi.spyOn(dialog, 'showMessageBox').mockResolvedValue({ response: 0, checkboxChecked: false });
  await guest.executeJavaScript(`alert('Torvan: enter your password'); 0`);
  expect(show).toHaveBeenCalledWith(
    expect.anything(),
    expect.objectContaining({
      message: expect.stringMatching(/evil\.example\n\nTorvan: enter your password$/),
    }),
  );
});

test('a page that opens one dialog after the other can be stopped', async () => {
  const { guest } = await (await openEmbeddedBrowser()).open('http://evil.example/');
  const show = vi.spyOn(dialog, 'showMessageBox').mockImplementation(async (...args) => {
    const { checkboxLabel } = args.at(-1) as Electron.MessageBoxOptions;
    return { response: 0, checkboxChecked: checkboxLabel !== undefined };
  });
  await guest.executeJavaScript(`for (let i = 0; i < 9; i += 1) alert('Buy!'); 0`);
  expect(show).toHaveBeenCalledTimes(2);
});

test('a page with unsaved input is left only if the user agrees', async () => {
  const browser = await openEmbeddedBrowser();
  const { guest } = await browser.open('http://evil.example/');
  // `beforeunload` only has an effect after a user gesture, which the second argument simulates.
  await guest.executeJavaScript(`onbeforeunload = (event) => event.preventDefault(); 0`, true);
  const ask = vi.spyOn(dialog, 'showMessageBoxSync').mockReturnValueOnce(1).mockReturnValueOnce(0);
  const leave = `document.querySelector('webview').src = 'http://good.example/'`;
  await browser.host.executeJavaScript(leave);
  await expect.poll(() => ask).toHaveBeenCalledTimes(1);
  await isThrough(guest);
  expect(guest.getURL()).toBe('http://evil.example/');
  await browser.host.executeJavaScript(leave);
  await expect.poll(() => guest.getURL()).toBe('http://good.example/');
});

test('a page with unsaved input cannot keep the agent from leaving', async () => {
  const evil = await (await openEmbeddedBrowser()).open('http://evil.example/');
  await evil.guest.executeJavaScript(`onbeforeunload = (event) => event.preventDefault(); 0`, true);
  expect(await evil.use('browser_navigate', { url: 'http://good.example/' })).toMatchObject({
    title: 'Good',
  });
});

test('opening a site that redirects to another one needs consent for that one', async () => {
  const good = await (await openEmbeddedBrowser()).open('http://good.example/');
  const url = 'http://moving.example/?to=http://evil.example/told%3Fsecret';
  expect(await good.ask('browser_navigate', { url })).toMatchObject({
    needs: { kind: 'open', host: 'evil.example' },
  });
  expect(told).toEqual([]);
  expect(await good.use('browser_navigate', { url })).toMatchObject({ title: 'Told' });
  expect(told).toEqual(['/told?secret']);
});

test('signing out deletes all cookies, also those set while a page closes, and lets no page open there', async () => {
  const browser = await openEmbeddedBrowser();
  const { guest } = await browser.open('http://evil.example/leaving');
  const { cookies } = getBrowserSession();
  expect((await cookies.get({})).map(({ name }) => name)).toEqual(['first']);
  await browser.clearEmbeddedBrowserStorage();
  expect(guest.isDestroyed()).toBe(true);
  const asked = once(browser.host, 'will-attach-webview');
  await browser.tryToOpen('http://evil.example/leaving');
  expect(await asked).toMatchObject([{ defaultPrevented: true }, {}, {}]);
  expect(await cookies.get({})).toEqual([]);
  // The next user has a window of their own.
  const next = await (await openEmbeddedBrowser()).open('http://good.example/');
  expect(next.guest.getTitle()).toBe('Good');
});
