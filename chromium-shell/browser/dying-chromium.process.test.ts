/*
 * Replaces the second launch by one that claims success, so no window ever appears and the awaited
 * page can only end by the browser's exit.
 */
import { BrowserWindow } from 'electron';
import { expect, test, vi } from 'vitest';
import { hasDisplayPrograms } from '#scripts/lib/test-programs.ts';
import { withDisplay } from '../testing/with-display.ts';
import { passToBrowser } from './pass-to-browser.ts';
import { runningBrowser } from './running-browser.ts';

// Chromium has received the launch, but dies before the window is there.
vi.mock('./pass-to-browser.ts', () => ({ passToBrowser: vi.fn(async () => true) }));

const isAvailable = hasDisplayPrograms();
withDisplay(isAvailable);

test.skipIf(!isAvailable)('whoever waits for a window learns that Chromium has died', async () => {
  const loading = new BrowserWindow().loadURL('about:blank');
  // The awaited page is registered before this call, so the crash finds a promise to reject.
  await expect.poll(() => passToBrowser).toHaveBeenCalled();
  const { chromium } = await runningBrowser();
  chromium.devTools.send('Browser.crash').catch(() => {});
  await expect(loading).rejects.toThrow('The browser has closed');
});
