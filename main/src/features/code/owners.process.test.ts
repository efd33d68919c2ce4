import { once } from 'node:events';
import { BrowserWindow } from 'electron';
import { expect, test, vi } from 'vitest';
import { withBrowser } from '#chromium-shell/testing/with-browser.ts';
import { Owners } from './owners.ts';

withBrowser();

test('onReload is called when a page is reloaded, not when a link in it is blocked', async () => {
  const onReload = vi.fn();
  const owners = new Owners({ onReload, onGone: () => {} });
  const sender = new BrowserWindow({ show: false }).webContents;
  await sender.loadURL('data:text/html,Terminals');
  const owner = owners.callerWindowId({ sender });

  sender.once('will-navigate', (event) => event.preventDefault());
  const refused = once(sender, 'will-navigate');
  await sender.executeJavaScript(`location.href = 'http://example.test/'; 0`);
  await refused;
  await sender.executeJavaScript('0');
  expect(onReload).not.toHaveBeenCalled();

  sender.reload();
  await expect.poll(() => onReload.mock.calls).toEqual([[owner]]);
});
