/** Runs the main module as an application. */
import { registerHooks } from 'node:module';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { app } from './application/app.ts';
import { Menu } from './menu/menu.ts';
import { showMenuBars } from './menu/show-menu-bars.ts';
import { dialog } from './system/dialog/dialog.ts';
import { windowList } from './windows/browser-window.ts';

let isMainKnown = false;

registerHooks({
  resolve(specifier, context, nextResolve) {
    // Only the main module has no parent.
    if (!isMainKnown && !context.parentURL) {
      isMainKnown = true;
      setImmediate(() => app.launch(import(specifier)));
    }
    return nextResolve(specifier, context);
  },
});
process.on('uncaughtException', ({ stack }) => {
  // A listener of the application replaces the default handling.
  if (process.listenerCount('uncaughtException') > 1) return;
  dialog.showErrorBox('A JavaScript error occurred in the main process', `Uncaught Exception:\n${stack}`);
});
// As in Electron, unhandled rejections don't end the process.
process.on('unhandledRejection', (reason) => console.error('Unhandled rejection:', reason));
windowList.on('created', ({ webContents }) => {
  webContents.on('unhandled-key', (input, page = webContents) => {
    if (!page.ignoresMenuShortcuts) Menu.getApplicationMenu()?.press(input);
  });
});
showMenuBars();
// Set by Electron when it runs an application from its sources.
Object.assign(process, { defaultApp: true });
app.prepare();
// Lets the browser start before this process is busy loading the program.
await nextTurn();
