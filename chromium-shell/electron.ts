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
 * Differences from Electron: menus are only drawn on a display, by the pages. Misspelt words are not underlined, and
 * only corrected where the program `hunspell` is installed. Hidden windows are minimised. Zoom levels are only stored.
 * The only global shortcut that works is Escape, on an X display. Without a display, notifications are not shown and
 * dialogs ask in the terminal. The default session is not persistent if the application uses a persistent one. A
 * `<webview>` shows pictures of its page. Transparent windows are invisible. `webRequest` does not report web sockets.
 */
import { Session } from './session/session.ts';

export { app } from './application/app.ts';
export { Menu, MenuItem } from './menu/menu.ts';
export { ipcMain } from './pages/ipc-main.ts';
export { WebContents as webContents } from './pages/web-contents.ts';
export { net } from './session/net.ts';
export { autoUpdater } from './system/auto-updater.ts';
export { desktopCapturer } from './system/desktop-capturer.ts';
export { dialog } from './system/dialog/dialog.ts';
export { globalShortcut } from './system/global-shortcut.ts';
export { nativeImage } from './system/native-image.ts';
export { Notification } from './system/notification.ts';
export { safeStorage } from './system/safe-storage.ts';
export { screen } from './system/screen.ts';
export { shell } from './system/shell.ts';
export { systemPreferences } from './system/system-preferences.ts';
export { BrowserWindow } from './windows/browser-window.ts';
export { ClipboardItem, clipboard } from './windows/clipboard.ts';
export { Session as session };
export const { protocol } = Session;
