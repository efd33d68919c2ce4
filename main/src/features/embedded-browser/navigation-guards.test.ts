import { EventEmitter } from 'node:events';
import type { HandlerDetails, WebContents } from 'electron';
import { expect, test, vi } from 'vitest';
import { NavigationGuards } from './navigation-guards.ts';

test('a form that opens a new window sends there what was filled in', async () => {
  let openWindow: (details: Partial<HandlerDetails>) => unknown = () => {};
  const guest = Object.assign(new EventEmitter(), {
    id: 1,
    getURL: () => 'http://localhost:3000/',
    isDestroyed: () => false,
    loadURL: vi.fn(async () => {}),
    setWindowOpenHandler(handler: typeof openWindow) {
      openWindow = handler;
    },
  });
  new NavigationGuards(
    () => false,
    async () => true,
  ).guardGuest(guest as unknown as WebContents);
  const url = 'http://localhost:3000/upload';
  const data = [{ type: 'rawData' as const, bytes: Buffer.from('--7--') }];
  const postBody = { data, contentType: 'multipart/form-data', boundary: '7' };

  expect(openWindow({ url, postBody })).toEqual({ action: 'deny' });
  const extraHeaders = 'Content-Type: multipart/form-data; boundary=7';
  await expect.poll(() => guest.loadURL.mock.calls).toEqual([[url, { postData: data, extraHeaders }]]);
});
