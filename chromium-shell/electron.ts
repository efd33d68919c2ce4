/**
 * The part of Electron's API that the application uses, on Node.js and an installed Chromium. Importing this
 * starts nothing. To run the application on it:
 *
 *   node --import ./chromium-shell/register.mjs main/src/index.ts [arguments]
 *
 * - `TORVAN_CHROMIUM` names the browser, otherwise the first known one on the path is taken.
 * - Without a display, or with `TORVAN_HEADLESS=1`, nobody sees the windows.
 * - `--user-data-dir=` or `TORVAN_USER_DATA` chooses the folder for the user's data.
 * - With `--remote-debugging-port=0` tests work the pages as a user does.
 * - `--password-store=gnome-libsecret` lets `safeStorage` encrypt; without it there is no key ring.
 *
 * What Electron does and this does not: it draws no menus (they work by their keys), minimises windows that are to be
 * hidden, and only remembers zoom factors and global shortcuts. Where nobody sees the windows, notifications reach
 * nobody either, and dialogs ask on the console. Its default session ends with the process where the application
 * names a persistent one.
 */
import { Session } from './session/session.ts';

export { app } from './application/app.ts';
export { ipcMain } from './pages/ipc-main.ts';
export { net } from './session/net.ts';
export { autoUpdater } from './system/auto-updater.ts';
export { ClipboardItem, clipboard } from './system/clipboard.ts';
export { dialog } from './system/dialog/dialog.ts';
export { globalShortcut } from './system/global-shortcut.ts';
export { Menu, MenuItem } from './system/menu/menu.ts';
export { nativeImage } from './system/native-image.ts';
export { Notification } from './system/notification.ts';
export { safeStorage } from './system/safe-storage.ts';
export { screen } from './system/screen.ts';
export { shell } from './system/shell.ts';
export { systemPreferences } from './system/system-preferences.ts';
export { BrowserWindow } from './windows/browser-window.ts';
export { Session as session };
export const { protocol } = Session;
