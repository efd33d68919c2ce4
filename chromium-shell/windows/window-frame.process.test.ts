import { BrowserWindow, screen } from 'electron';
import { expect, test } from 'vitest';
import { hasDisplayPrograms } from '#scripts/lib/test-programs.ts';
import { measureScreen } from '../system/screen.ts';
import { withDisplay } from '../testing/with-display.ts';

const isAvailable = hasDisplayPrograms();
const onDisplay = withDisplay(isAvailable);

test.skipIf(!isAvailable)('a window is shown as the application wants it', async () => {
  const display = onDisplay();
  const window = new BrowserWindow({ show: false, width: 500, height: 400 });
  const size = () => window.webContents.executeJavaScript('[innerWidth, innerHeight]') as Promise<number[]>;
  await window.loadURL('data:text/html,<title>Shown</title>');
  window.maximize();
  window.show();
  await display.untilActive('Shown');
  // The title bar is the window manager's.
  await expect.poll(size).toEqual([1280, expect.toSatisfy((height) => height > 700 && height < 800)]);
  const maximized = await size();

  window.setFullScreen(true);
  await expect.poll(size).toEqual([1280, 800]);
  window.setFullScreen(false);
  await expect.poll(size).toEqual(maximized);

  window.minimize();
  await expect.poll(() => display.activeTitle()).toBe('');
  window.restore();
  await display.untilActive('Shown');
  await expect.poll(size).toEqual(maximized);
  window.unmaximize();
  await expect.poll(size).toEqual([500, 400]);
});

test.skipIf(!isAvailable)('the screen is as large as the display', async () => {
  await measureScreen();
  const size = { x: 0, y: 0, width: 1280, height: 800 };
  expect(screen.getPrimaryDisplay()).toMatchObject({ bounds: size, workArea: size });
});

test.skipIf(!isAvailable)('a transparent window is invisible and does not take the focus', async () => {
  const display = onDisplay();
  const window = new BrowserWindow();
  await window.loadURL('data:text/html,<title>Below</title>');
  await display.untilActive('Below');
  const overlay = new BrowserWindow({
    transparent: true,
    focusable: false,
    show: false,
    width: 500,
    webPreferences: { partition: 'above' },
  });
  await overlay.loadURL('data:text/html,<title>Above</title>');
  overlay.show();
  await expect.poll(() => overlay.webContents.executeJavaScript('innerWidth')).toBe(500);
  expect([await display.activeTitle(), BrowserWindow.getFocusedWindow()]).toEqual(['Below', window]);
  window.destroy();
  expect(BrowserWindow.getFocusedWindow()).toBeNull();
});
