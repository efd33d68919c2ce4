import type { MenuBarEntry } from '../preload/messages.ts';
import { type BrowserWindow, windowList } from '../windows/browser-window.ts';
import { Menu, type MenuItem } from './menu.ts';

/** Every window on a display shows the application's menu, as it is at the time. */
export function showMenuBars(): void {
  windowList.on('created', (window) => {
    const { webContents } = window;
    webContents.on('menu-bar-ready', () => showMenuBar(window));
    webContents.on('menu-click', (path: number[]) => {
      windowList.focus(window);
      itemAt(path)?.click();
    });
  });
  Menu.onApplicationMenu(() => windowList.all.forEach(showMenuBar));
}

function showMenuBar({ webContents }: BrowserWindow): void {
  const menu = Menu.getApplicationMenu();
  if (menu) void webContents.showMenuBar(entriesOf(menu));
}

function itemAt(path: readonly number[]): MenuItem | undefined {
  let items = visibleItems(Menu.getApplicationMenu());
  let item: MenuItem | undefined;
  for (const index of path) {
    item = items[index];
    items = visibleItems(item?.submenu);
  }
  return item?.enabled ? item : undefined;
}

function visibleItems(menu: Menu | null | undefined): MenuItem[] {
  return menu?.items.filter(({ visible }) => visible) ?? [];
}

function entriesOf(menu: Menu): MenuBarEntry[] {
  return visibleItems(menu).map(({ label, toolTip, accelerator, type, enabled, checked, submenu }) => ({
    label,
    toolTip,
    keys: accelerator?.replace(/CommandOrControl|CmdOrCtrl|Control/i, 'Ctrl') ?? '',
    isSeparator: type === 'separator',
    isEnabled: enabled,
    isChecked: checked,
    submenu: submenu ? entriesOf(submenu) : null,
  }));
}
