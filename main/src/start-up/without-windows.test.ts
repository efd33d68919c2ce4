import { app } from 'electron';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Admission } from '../core/admission.ts';
import { DeepLinkService } from '../core/links/deep-link-service.ts';
import { FakeWindow } from '../core/windows/testing/fake-window.ts';
import { WindowManager } from '../core/windows/window-manager.ts';
import { openWindowOnRequest, quitWithLastWindow } from './without-windows.ts';

const run = vi.fn(async () => {});
const autoUpdateService = {
  consumeSkipWindowAllClosedTicket: vi.fn(() => false),
  offerBeforeFirstWindow: vi.fn(async () => {}),
  isInstalling: false,
};
let windowManager: WindowManager;
let deepLinkService: DeepLinkService;

beforeEach(() => {
  run.mockClear();
  vi.spyOn(app, 'quit').mockImplementation(() => {});
  windowManager = new WindowManager({ preloadPath: '', sessionPartition: '', attachShortcuts: () => {} });
  deepLinkService = new DeepLinkService({ admission: new Admission(), windowManager });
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

test('closing the last window during an update does not quit the application', () => {
  quitWithLastWindow({ windowManager, autoUpdateService }, 'win32');
  autoUpdateService.consumeSkipWindowAllClosedTicket.mockReturnValueOnce(true);
  windowManager.emit('all-windows-closed');
  expect(app.quit).not.toHaveBeenCalled();
});

test('a second launch and a click on the dock open a missing main window', async () => {
  openWindowOnRequest({ windowManager, deepLinkService, autoUpdateService, authBootstrap: { run } });
  const mainWindow = vi.spyOn(windowManager, 'getMainWindow');
  deepLinkService.emit('app:restore');
  app.emit('activate', {}, false);
  await expect.poll(() => run.mock.calls).toEqual([['restore'], ['activate']]);

  const window = new FakeWindow();
  window.isDown = true;
  mainWindow.mockReturnValue(window.asBrowserWindow);
  vi.spyOn(windowManager, 'getAllWindows').mockReturnValue([window.asBrowserWindow]);
  app.emit('activate', {}, true);
  expect(window.calls).toEqual(['restore', 'focus']);
  app.emit('activate', {}, true);
  expect(window.calls).toHaveLength(2);

  // Another click opens one while the feed is read.
  mainWindow.mockReturnValueOnce(null);
  app.emit('activate', {}, false);
  await new Promise(setImmediate);
  expect(run).toHaveBeenCalledTimes(2);
});

test('nothing opens while an update is being installed', async () => {
  const services = { ...autoUpdateService, isInstalling: true };
  openWindowOnRequest({
    windowManager,
    deepLinkService,
    autoUpdateService: services,
    authBootstrap: { run },
  });
  deepLinkService.emit('app:restore');
  app.emit('activate', {}, false);
  await new Promise(setImmediate);
  expect(run).not.toHaveBeenCalled();
});
