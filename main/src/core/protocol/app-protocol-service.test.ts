import { EventEmitter } from 'node:events';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { net, session } from 'electron';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { productionSettings } from '#shared/settings/build-settings.ts';
import { AppProtocolService } from './app-protocol-service.ts';

let folder: string;
let request: (url: string) => Promise<Response>;
let reportFailure: (details: { url: string; error: string }) => void;

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'torvan-pages-'));
  const rendererDistPath = path.join(folder, 'dist');
  await writeFile(path.join(folder, 'secret.txt'), 'secret');
  await mkdir(rendererDistPath);
  await mkdir(path.join(rendererDistPath, 'assets'));
  const assets = ['assets/chat-BWoCcBBm.js', 'assets/before-modules.js'];
  for (const page of ['workspace.html', 'auth.html', 'main.js', ...assets])
    await writeFile(path.join(rendererDistPath, page), page);

  Object.assign(net, { fetch: async (url: string) => new Response(await readFile(fileURLToPath(url))) });
  const sharedSession = Object.assign(new EventEmitter(), {
    fetch,
    setPermissionCheckHandler: () => {},
    setPermissionRequestHandler: () => {},
    webRequest: { onErrorOccurred: (listener: typeof reportFailure) => (reportFailure = listener) },
    protocol: {
      handle: (_scheme: string, handler: (request: Request) => Promise<Response>) => {
        request = async (url) => handler({ url, headers: new Headers() } as Request);
      },
    },
  });
  Object.assign(session, { fromPartition: () => sharedSession });
  await new AppProtocolService({ rendererDistPath, settings: productionSettings }).init();
});

afterAll(() => rm(folder, { recursive: true }));

test.each([
  ['app://local/', 'workspace.html'],
  ['app://local/auth.html?x=1#y', 'auth.html'],
])('%s is %s, with a policy for the configured hosts', async (url, page) => {
  const answer = await request(url);
  expect(await answer.text()).toBe(page);
  expect(answer.headers.get('content-security-policy')).toContain(
    `connect-src 'self' blob: ${productionSettings.apiBaseUrl} `,
  );
});

test.each([
  ['app://local//etc/passwd', 403],
  ['app://local/../secret.txt', 404],
  ['app://local/%2e%2e%2fsecret.txt', 404],
  ['app://local/missing.js', 404],
  ['app://local/proxy', 400],
  ['app://html-document/other', 404],
])('%s is refused with %i', async (url, status) => {
  expect((await request(url)).status).toBe(status);
});

test('pages keep only what has another name once it changes', async () => {
  const keptFor = async (url: string) => (await request(url)).headers.get('cache-control');
  expect(await keptFor('app://local/assets/chat-BWoCcBBm.js')).toBe('max-age=31536000, immutable');
  expect(await keptFor('app://local/assets/before-modules.js')).toBeNull();
  expect(await keptFor('app://local/auth.html')).toBeNull();
});

test('pages read the settings of the run', async () => {
  expect(await (await request('app://local/build-settings.json')).json()).toEqual(productionSettings);
});

test('the HTML document page has no network access and is not cached', async () => {
  const { headers } = await request('app://html-document/viewer');
  expect(headers.get('content-security-policy')).toMatch(/^default-src 'none'; script-src 'unsafe-inline';/);
  expect([headers.get('cache-control'), headers.get('content-type')]).toEqual([
    'no-store',
    'text/html; charset=utf-8',
  ]);
});

test('failed requests are logged without their query', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  reportFailure({ url: 'https://files.example/a?signature=secret', error: 'net::ERR_FAILED' });
  reportFailure({ url: 'https://files.example/b', error: 'net::ERR_CACHE_MISS' });
  const details = { url: 'https://files.example/a', error: 'net::ERR_FAILED' };
  expect(warn.mock.calls).toEqual([['[AppProtocolService] 요청 실패', details]]);
});
