/** Runs the main module as an application, with what surrounds its pages. */
import { registerHooks } from 'node:module';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { app } from './application/app.ts';
import { dialog } from './system/dialog/dialog.ts';
import { Menu } from './system/menu/menu.ts';
import { windowList } from './windows/browser-window.ts';

let isMainKnown = false;

registerHooks({
  resolve(specifier, context, nextResolve) {
    // The main module alone has no parent.
    if (!isMainKnown && !context.parentURL) {
      isMainKnown = true;
      setImmediate(() => app.launch(import(specifier)));
    }
    return nextResolve(specifier, context);
  },
});
process.on('uncaughtException', ({ stack }) => {
  // An application with a listener of its own decides for itself.
  if (process.listenerCount('uncaughtException') > 1) return;
  dialog.showErrorBox('A JavaScript error occurred in the main process', `Uncaught Exception:\n${stack}`);
});
// Whoever listens for them, too: they end nothing.
process.on('unhandledRejection', (reason) => console.error('Unhandled rejection:', reason));
windowList.on('created', ({ webContents }) => {
  webContents.on('unhandled-key', (input) => {
    if (!webContents.ignoresMenuShortcuts) Menu.getApplicationMenu()?.press(input);
  });
});
// As in Electron's own program when it is given an application to run.
Object.assign(process, { defaultApp: true });
app.prepare();
// The browser's process begins now, before this one is busy with reading the program.
await nextTurn();
