import type { MenuItemConstructorOptions } from 'electron';
import { app } from '../application/app.ts';
import type { BrowserWindow } from '../windows/browser-window.ts';

interface MenuRole {
  accelerator?: string;
  /** Applied to the focused window; does nothing without one. */
  run?(window: BrowserWindow): void;
  runWithoutWindow?(): void;
}

type MenuRoleName = NonNullable<MenuItemConstructorOptions['role']>;

/** Chromium handles the shortcuts itself; menu clicks are sent to the page. */
function editing(command: string): MenuRole {
  return {
    run: (window) => void window.webContents.executeJavaScript(`document.execCommand('${command}')`, true),
  };
}

function zooming(nextFactor: (factor: number) => number): MenuRole {
  return {
    run({ webContents }) {
      webContents.zoomFactor = nextFactor(webContents.zoomFactor);
    },
  };
}

/** The built-in actions of menu roles. */
export const menuRoles: Partial<Record<MenuRoleName, MenuRole>> = {
  undo: editing('undo'),
  redo: editing('redo'),
  cut: editing('cut'),
  copy: editing('copy'),
  paste: editing('paste'),
  pasteAndMatchStyle: editing('paste'),
  delete: editing('delete'),
  selectAll: editing('selectAll'),
  reload: { accelerator: 'CmdOrCtrl+R', run: (window) => window.reload() },
  resetZoom: zooming(() => 1),
  zoomIn: zooming((factor) => factor * 1.2),
  zoomOut: zooming((factor) => factor / 1.2),
  togglefullscreen: { accelerator: 'F11', run: (window) => window.setFullScreen(!window.isFullScreen()) },
  minimize: { accelerator: 'CmdOrCtrl+M', run: (window) => window.minimize() },
  zoom: { run: (window) => (window.isMaximized() ? window.unmaximize() : window.maximize()) },
  close: { accelerator: 'CmdOrCtrl+W', run: (window) => window.close() },
  quit: { accelerator: 'CmdOrCtrl+Q', runWithoutWindow: () => app.quit() },
};
