import { once } from 'node:events';
import { app, type BrowserWindow } from 'electron';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { withBrowser } from '#chromium-shell/testing/with-browser.ts';
import { IpcRegistrar } from '../ipc/registrar.ts';
import { createRealWindows } from '../windows/testing/real-windows.ts';
import type { WindowManager } from '../windows/window-manager.ts';
import { CloseGuard } from './close-guard.ts';
import { createWindowHandlers } from './handlers.ts';

withBrowser();

const [, DISCARD, CANCEL] = [0, 1, 2];
const showMessageBox = vi.fn();
let windowManager: WindowManager;
let guard: CloseGuard;

beforeAll(async () => {
  windowManager = await createRealWindows();
  const translate = (key: string) => key;
  guard = new CloseGuard({
    windowManager,
    translate,
    projectService: { getProjectId: () => null },
    dialogs: { showMessageBox },
  });
  guard.init();
  new IpcRegistrar(windowManager).autoRegisterAllIPCs([createWindowHandlers(guard)], String);
});
beforeEach(() => showMessageBox.mockReset());

/** A workspace that shows a folder and takes a moment to save what is open in it. */
async function openWorkspace({ canSave }: { canSave: boolean }): Promise<BrowserWindow> {
  const window = windowManager.createWindow('workspace');
  await once(window.webContents, 'did-finish-load');
  windowManager.mapWindowToProjectPath(window, '/documents');
  await window.webContents.executeJavaScript(`
    torvan.window.setListener('requestClosePreparation', async ({ requestId, type }) => {
      await new Promise((resolve) => setTimeout(resolve, 100));
      localStorage.savedBefore = type;
      await torvan.window.completeClosePreparation(requestId, ${canSave});
    }); 0`);
  return window;
}

test('a window closes once its page has saved', async () => {
  const window = await openWorkspace({ canSave: true });
  window.close();
  expect(window.isDestroyed()).toBe(false);
  await once(window, 'closed');
  expect(showMessageBox).not.toHaveBeenCalled();

  const { webContents } = await openWorkspace({ canSave: true });
  expect(await webContents.executeJavaScript('localStorage.savedBefore')).toBe('window');
});

test('a page that fails to save keeps the application open until the user discards the canvas', async () => {
  const window = await openWorkspace({ canSave: false });
  const quit = vi.spyOn(app, 'quit').mockImplementation(() => {});
  showMessageBox.mockResolvedValueOnce({ response: CANCEL }).mockResolvedValueOnce({ response: DISCARD });

  await guard.checkBusyAndConfirmQuit();
  expect(quit).not.toHaveBeenCalled();
  expect(window.isDestroyed()).toBe(false);
  await guard.checkBusyAndConfirmQuit();
  expect(quit).toHaveBeenCalledOnce();
});
