import { app } from 'electron';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DeepLinkService } from '../core/links/deep-link-service.ts';
import { WindowManager } from '../core/windows/window-manager.ts';
import { openWindowOnRequest, quitWithLastWindow } from './without-windows.ts';

const run = vi.fn(async () => {});
const autoUpdateService = {
  consumeSkipWindowAllClosedTicket: vi.fn(() => false),
  checkAndShowUpdateIfNeeded: vi.fn(async () => {}),
};
let windowManager: WindowManager;
let deepLinkService: DeepLinkService;

beforeEach(() => {
  run.mockClear();
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(app, 'quit').mockImplementation(() => {});
  windowManager = new WindowManager({ preloadPath: '', sessionPartition: '', attachShortcuts: () => {} });
  deepLinkService = new DeepLinkService({ windowManager });
});
afterEach(() => app.removeAllListeners('activate'));

test.each([
  ['win32', 1],
  ['darwin', 0],
] as const)('on %s the last window ends the application %i times', (platform, times) => {
  quitWithLastWindow({ windowManager, autoUpdateService }, platform);
  windowManager.emit('all-windows-closed');
  expect(app.quit).toHaveBeenCalledTimes(times);
});

test('an update may close the last window without ending the application', () => {
  quitWithLastWindow({ windowManager, autoUpdateService }, 'win32');
  autoUpdateService.consumeSkipWindowAllClosedTicket.mockReturnValueOnce(true);
  windowManager.emit('all-windows-closed');
  expect(app.quit).not.toHaveBeenCalled();
});

test('a second launch and a click on the dock open a window where there is none', async () => {
  openWindowOnRequest({ windowManager, deepLinkService, autoUpdateService }, { run });
  deepLinkService.emit('app:restore');
  app.emit('activate');
  await vi.waitFor(() => expect(run.mock.calls).toEqual([['restore'], ['activate']]));

  const windows = vi.spyOn(windowManager, 'getAllWindows').mockReturnValue([{} as never]);
  app.emit('activate');
  windows.mockReturnValueOnce([]);
  app.emit('activate');
  await new Promise(setImmediate);
  expect(run).toHaveBeenCalledTimes(2);
});
