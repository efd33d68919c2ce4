import { BrowserWindow, globalShortcut } from 'electron';
import { expect, test, vi } from 'vitest';
import { hasDisplayPrograms } from '#scripts/lib/test-programs.ts';
import { withDisplay } from '../testing/with-display.ts';

const isAvailable = hasDisplayPrograms();
const onDisplay = withDisplay(isAvailable);

test.skipIf(!isAvailable)(
  'a shortcut for Escape keeps the key from other programs until unregistered',
  async () => {
    const display = onDisplay();
    const { webContents } = new BrowserWindow();
    await webContents.loadURL(
      'data:text/html,<title>Other</title><script>onkeydown = () => heard++; heard = 0</script>',
    );
    await display.untilActive('Other');
    const heard = () => webContents.executeJavaScript('heard');

    const stop = vi.fn();
    expect(globalShortcut.register('Escape', stop)).toBe(true);
    await expect
      .poll(async () => {
        await display.press('Escape');
        return stop.mock.calls.length;
      })
      .toBeGreaterThan(0);
    const before = await heard();

    globalShortcut.unregister('Escape');
    await expect
      .poll(async () => {
        await display.press('Escape');
        return heard();
      })
      .toBeGreaterThan(before);
    stop.mockClear();
    await display.press('Escape');
    expect(stop).not.toHaveBeenCalled();
  },
);
