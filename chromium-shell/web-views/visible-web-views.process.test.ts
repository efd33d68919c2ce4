import { once } from 'node:events';
import { BrowserWindow, session } from 'electron';
import { expect, test } from 'vitest';
import { hasDisplayPrograms } from '#scripts/lib/test-programs.ts';
import { withDisplay } from '../testing/with-display.ts';

const isAvailable = hasDisplayPrograms();
const onDisplay = withDisplay(isAvailable);

const FORM = '<title>Guest</title><textarea style="position: fixed; inset: 0"></textarea>';

test.skipIf(!isAvailable)(
  'the user types, copies and pastes in a web view, and sees no other window',
  async () => {
    const display = onDisplay();
    session.fromPartition('persist:test').protocol.handle('app', () => {
      const headers = { 'content-type': 'text/html' };
      return new Response('<title>Host</title><body>', { headers });
    });
    const { webContents: host } = new BrowserWindow({
      webPreferences: { partition: 'persist:test', webviewTag: true },
    });
    await host.loadURL('app://local/');
    // As when somebody else signs in.
    await session.fromPartition('guests').clearCache();
    const attached = once(host, 'did-attach-webview');
    const src = `data:text/html,${encodeURIComponent(FORM)}`;
    const view = `<webview partition="guests" src="${src}" style="position: fixed; inset: 0"></webview>`;
    await host.executeJavaScript(`document.body.innerHTML = '${view}'; 0`);
    const [, guest] = await attached;
    await once(guest, 'did-finish-load');
    await display.untilActive('Host');

    const text = () => guest.executeJavaScript(`document.querySelector('textarea').value`);
    const { x, y } = await host.executeJavaScript('({ x: screenX, y: screenY + outerHeight - innerHeight })');
    await display.click(x + 100, y + 100);
    await display.type('Hello, World!');
    await expect.poll(text).toBe('Hello, World!');
    await display.press('ctrl+a', 'ctrl+c');
    await expect.poll(() => host.executeJavaScript('navigator.clipboard.readText()')).toBe('Hello, World!');
    await display.press('End', 'ctrl+v');
    await expect.poll(text).toBe('Hello, World!Hello, World!');
    // Shortcuts of Chromium have no effect.
    await display.press('alt+Left', 'F5', 'a');
    await expect.poll(text).toBe('Hello, World!Hello, World!a');
    expect(await display.activeTitle()).toBe('Host');

    // The page in a web view can object to being left, as that of a window can.
    await guest.executeJavaScript('onbeforeunload = (event) => event.preventDefault(); 0');
    const objection = once(guest, 'will-prevent-unload');
    await host.executeJavaScript(`document.querySelector('webview').src = 'about:blank'; 0`);
    await objection;
    expect(await text()).toBe('Hello, World!Hello, World!a');
  },
);
