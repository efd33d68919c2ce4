import { once } from 'node:events';
import { mkdir, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { expect, test } from 'vitest';
import { ensureChromium } from '#scripts/lib/chromium.ts';
import { startTestService } from '../testing/start-service.ts';

/** Where Chromium without Electron shows the application's pages. */
const PAGE_ADDRESS = 'localhost:759';

test('a page of another site signs in, stays signed in and signs out', async () => {
  await using cleanup = new AsyncDisposableStack();
  const service = cleanup.adopt(await startTestService(), (started) => started.stop());
  const pages = createServer((_, response) => response.setHeader('Content-Type', 'text/html').end('<p></p>'));
  await once(pages.listen(0, '127.0.0.1'), 'listening');
  const { port } = pages.address() as AddressInfo;
  cleanup.defer(() => void pages.close().closeAllConnections());

  // Some builds of Chromium keep cookies from other sites by default, which the application's browser never does.
  const profile = join(service.folder, 'browser');
  await mkdir(join(profile, 'Default'), { recursive: true });
  await writeFile(join(profile, 'Default/Preferences'), '{"profile":{"cookie_controls_mode":0}}');
  const browser = cleanup.adopt(
    await chromium.launchPersistentContext(profile, {
      executablePath: ensureChromium(),
      args: ['--no-sandbox', `--host-resolver-rules=MAP ${PAGE_ADDRESS} 127.0.0.1:${port}`],
    }),
    (opened) => opened.close(),
  );
  const page = await browser.newPage();
  await page.goto(`http://${PAGE_ADDRESS}`);
  const call = (method: string, path: string, body?: object) =>
    page.evaluate(async ([url, init]) => (await fetch(url, { ...init, credentials: 'include' })).status, [
      service.address + path,
      { method, headers: { 'Content-Type': 'application/json' }, body: body && JSON.stringify(body) },
    ] as const);

  expect(await call('POST', '/auth/login', service.account)).toBe(200);
  expect(await call('PATCH', '/users/me', { username: 'Kim' })).toBe(200);

  // The application puts cookies back in a form that only its own calls carry.
  const cookies = await browser.cookies(service.address);
  await browser.clearCookies();
  await browser.addCookies(cookies.map((cookie) => ({ ...cookie, secure: false, sameSite: 'Lax' })));
  expect(await call('GET', '/users/survey')).toBe(401);
  expect((await browser.request.get(`${service.address}/users/me`)).status()).toBe(200);
  expect(await call('GET', '/users/survey')).toBe(200);

  expect(await call('POST', '/auth/logout', {})).toBe(200);
  expect(await browser.cookies()).toEqual([]);
});
