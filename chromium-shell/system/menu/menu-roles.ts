import type { MenuItemConstructorOptions } from 'electron';
import { app } from '../../application/app.ts';
import type { BrowserWindow } from '../../windows/browser-window.ts';

interface MenuRole {
  accelerator?: string;
  /** Done with the focused window; without one nothing happens. */
  run?(window: BrowserWindow): void;
  runWithoutWindow?(): void;
}

type MenuRoleName = NonNullable<MenuItemConstructorOptions['role']>;

/** Chromium itself has the keys for these; from the menu the page does them. */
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

/** What a menu item does by its role alone. */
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
