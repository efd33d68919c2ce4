import { once } from 'node:events';
import { expect, test, vi } from 'vitest';
import { openEmbeddedBrowser, withWebsites } from '../testing/open-embedded-browser.ts';
import { page, paths } from '../testing/pages.ts';

// Shorter time limits, since these tests wait until they expire.
vi.mock('../../../core/async/pause.ts', async (importOriginal) => {
  const { pause } = await importOriginal<typeof import('../../../core/async/pause.ts')>();
  return { pause: (ms: number, signal?: AbortSignal) => pause(ms / 5, signal) };
});
vi.mock('#shared/async/within-time-limit.ts', async (importOriginal) => {
  const { withinTimeLimit } = await importOriginal<typeof import('#shared/async/within-time-limit.ts')>();
  return {
    withinTimeLimit: (work: Promise<unknown>, ms: number, toError: () => Error) =>
      withinTimeLimit(work, ms / 5, toError),
  };
});

withWebsites({
  'broken.example': paths({
    '/': page('<title>Broken</title><button aria-expanded="false" onclick="for (;;);">Hang</button>'),
    '/endless': page('<title>Endless</title><h1>Here already</h1><img src="/image">'),
    '/image': () => {},
    '/step': page(`<button onclick="location = '/sent'">Go on</button>`),
    '/message': page(
      `<iframe srcdoc="<form method=post action=/sent><button>Send</button></form>"></iframe>`,
    ),
    '/sent': page('<button>Thank you</button>'),
  }),
  'apart.example': page('<title>Sound</title>'),
});

test('a page that never finishes loading is read as far as it has loaded', async () => {
  const broken = await (await openEmbeddedBrowser()).open('http://broken.example/');
  const { snapshot } = await broken.use('browser_navigate', { url: 'http://broken.example/endless' });
  expect(snapshot).toContain('Here already');
  expect(broken.guest.isLoading()).toBe(true);
});

test('a call to a hanging page times out, and the next call can load another page', async () => {
  const broken = await (await openEmbeddedBrowser()).open('http://broken.example/');
  const pressing = broken.ask('browser_click', { ref: await broken.ref('Hang') });
  expect(await broken.ask('browser_snapshot', {})).toMatchObject({ error: { code: 'browser_busy' } });
  expect(await pressing).toMatchObject({ error: { code: 'browser_timeout' } });
  const { title } = await broken.use('browser_navigate', { url: 'http://apart.example/' });
  expect(title).toBe('Sound');
});

test('a click that leads to another page is done when that has come, although Chromium never answers it', async () => {
  const broken = await (await openEmbeddedBrowser()).open('http://broken.example/step');
  const { debugger: devTools } = broken.guest;
  const send = devTools.sendCommand.bind(devTools);
  vi.spyOn(devTools, 'sendCommand').mockImplementation(async (method, params, sessionId) => {
    const answer = await send(method, params, sessionId);
    return params?.type === 'mouseReleased' ? new Promise(() => {}) : answer;
  });
  const { snapshot } = await broken.use('browser_click', { ref: await broken.ref('Go on') });
  expect(snapshot).toContain('Thank you');
});

test('a page survives that a click loads another document in its frame', async () => {
  const mail = await (await openEmbeddedBrowser()).open('http://broken.example/message');
  const { snapshot } = await mail.use('browser_click', { ref: await mail.ref('Send') });
  expect(snapshot).toContain('Thank you');
});

test('a call fails at once when the page crashes, and the next call can load another page', async () => {
  const broken = await (await openEmbeddedBrowser()).open('http://broken.example/');
  const ref = await broken.ref('Hang');
  const pressing = broken.ask('browser_click', { ref });
  const gone = once(broken.guest, 'render-process-gone');
  broken.guest.forcefullyCrashRenderer();
  await gone;
  expect(await pressing).toMatchObject({ error: { code: 'browser_error' } });
  expect(await broken.ask('browser_snapshot', {})).toMatchObject({ error: { code: 'browser_error' } });
  const { title } = await broken.use('browser_navigate', { url: 'http://apart.example/' });
  expect(title).toBe('Sound');
});

test('a call ends when its web view is removed', async () => {
  const browser = await openEmbeddedBrowser();
  const broken = await browser.open('http://broken.example/');
  const pressing = broken.ask('browser_click', { ref: await broken.ref('Hang') });
  await browser.host.executeJavaScript(`document.querySelector('webview').remove()`);
  expect(await pressing).toMatchObject({ error: { code: 'browser_unavailable' } });
});
