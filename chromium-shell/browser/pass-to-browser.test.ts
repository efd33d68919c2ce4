import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs';
import { createServer, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { passToBrowser } from './pass-to-browser.ts';

let folder: string;
let profile: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'torvan-pass-'));
  // Too long for the address of a socket.
  profile = join(folder, 'x'.repeat(120));
  mkdirSync(profile);
});

afterEach(() => rmSync(folder, { recursive: true }));

test.skipIf(process.platform === 'win32')('waits for no answer of a busy browser', async () => {
  const address = join(folder, 'socket');
  const browser = createServer({ allowHalfOpen: true }).listen(address);
  await once(browser, 'listening');
  symlinkSync(address, join(profile, 'SingletonSocket'));
  const connected = once(browser, 'connection');
  expect(await passToBrowser(profile, ['--app=data:,'])).toBe(true);
  const [socket] = (await connected) as [Socket];
  expect((await text(socket)).split('\0')).toEqual(['START', process.cwd(), 'chromium', '--app=data:,']);
  socket.end('ACK');
  browser.close();
});

test('tells when no browser uses the profile', async () => {
  expect(await passToBrowser(profile, [])).toBe(false);
});
