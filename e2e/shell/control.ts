import { setTimeout as sleep } from 'node:timers/promises';
import { app, BrowserWindow, type JumpListCategory, Menu, type MenuItem } from 'electron';
import type { DialogAnswer, DialogQuestion } from '#chromium-shell/system/dialog/dialog-question.ts';
import { replaceDesktop } from './desktop.ts';

interface WindowRecord {
  id: number;
  /** In the application's own form, as in `app://local/auth.html`. */
  url: string;
  title: string;
  isFocused: boolean;
  isMinimized: boolean;
}

interface MenuEntry {
  label: string;
  type: MenuItem['type'];
  enabled: boolean;
  checked: boolean;
  submenu: MenuEntry[];
}

interface OverlayRecord {
  /** The number of displays with a border. */
  borders: number;
  /** The texts of the panel, including its buttons. */
  panel: string[];
}

type MenuName = 'application' | 'context';

/** What a person does and sees outside the pages. */
export class Control {
  readonly #desktop = replaceDesktop();

  windows(): WindowRecord[] {
    return BrowserWindow.getAllWindows()
      .filter(isOrdinary)
      .map((window) => ({
        id: window.id,
        url: window.webContents.getURL(),
        title: window.webContents.getTitle(),
        isFocused: window.isFocused(),
        isMinimized: window.isMinimized(),
      }));
  }

  minimizeWindow(id: number): void {
    BrowserWindow.fromId(id)?.minimize();
  }

  /** By its close button, so that the application can object. */
  closeWindow(id: number): void {
    BrowserWindow.fromId(id)?.close();
  }

  menu(name: MenuName): MenuEntry[] {
    return this.#menu(name).items.map(toEntry);
  }

  /** The labels lead from the menu bar to the item. */
  clickMenuItem(name: MenuName, ...labels: string[]): void {
    let menu: Menu | undefined = this.#menu(name);
    let item: MenuItem | undefined;
    for (const label of labels) {
      item = menu?.items.find((candidate) => candidate.label === label);
      if (!item?.enabled) throw new Error(`No menu item "${labels.join(' > ')}" that can be clicked`);
      menu = item.submenu;
    }
    const window = BrowserWindow.getFocusedWindow();
    item?.click({}, window, window?.webContents);
    if (name === 'context') this.#desktop.closeContextMenu();
  }

  /** By a press beside it: nothing is chosen. */
  dismissContextMenu(): void {
    this.#desktop.closeContextMenu();
  }

  dialogs(): DialogQuestion[] {
    return this.#desktop.dialogs;
  }

  /** To be called before the dialog is shown: the application waits for nobody. */
  answerNextDialog(answer: DialogAnswer): void {
    this.#desktop.dialogAnswers.push(answer);
  }

  notifications(): { title: string; body: string }[] {
    return [...this.#desktop.notifications].map(({ title, body }) => ({ title, body }));
  }

  clickNotification(title: string): void {
    const notification = [...this.#desktop.notifications].find((shown) => shown.title === title);
    if (!notification) throw new Error(`No notification "${title}"`);
    notification.emit('click', {});
    notification.close();
  }

  /** Links, files and folders that were handed to the desktop. */
  opened(): string[] {
    return this.#desktop.opened;
  }

  /** The files that were dragged out of the application. */
  dragged(): string[] {
    return this.#desktop.dragged;
  }

  /** The borders and the panel that are shown over the desktop while the agent uses other applications. */
  async overlay(): Promise<OverlayRecord> {
    const texts = await Promise.all(
      shownOverlay().map((window) => window.webContents.executeJavaScript('document.body.innerText')),
    );
    const panel = texts.find(Boolean);
    return { borders: texts.filter((text) => !text).length, panel: panel?.split(/\s*\n\s*/) ?? [] };
  }

  /** With the mouse, whose button is held as long as people do. */
  async clickOverlayButton(label: string): Promise<void> {
    const script = `(() => {
      const link = [...document.links].find(({ textContent }) => textContent === ${JSON.stringify(label)});
      const { x = 0, y = 0, width = 0, height = 0 } = link?.getBoundingClientRect() ?? {};
      return link && { x: x + width / 2, y: y + height / 2 };
    })()`;
    for (const { webContents } of shownOverlay()) {
      const place = await webContents.executeJavaScript(script);
      if (!place) continue;
      if (!webContents.debugger.isAttached()) webContents.debugger.attach();
      const mouse = { ...place, button: 'left', clickCount: 1 };
      await webContents.debugger.sendCommand('Input.dispatchMouseEvent', { type: 'mousePressed', ...mouse });
      await sleep(100);
      // The press alone may have closed the window.
      const released = { type: 'mouseReleased', ...mouse };
      await webContents.debugger.sendCommand('Input.dispatchMouseEvent', released).catch(() => {});
      return;
    }
    throw new Error(`No button "${label}" over the desktop`);
  }

  jumpList(): JumpListCategory[] | null {
    return this.#desktop.jumpList;
  }

  /** What macOS does when the dock icon is clicked. */
  activate(): void {
    app.emit('activate', {}, BrowserWindow.getAllWindows().length > 0);
  }

  /** What macOS does with a link to the application. */
  openUrl(url: string): void {
    app.emit('open-url', { preventDefault() {} }, url);
  }

  quit(): void {
    app.quit();
  }

  #menu(name: MenuName): Menu {
    const menu = name === 'application' ? Menu.getApplicationMenu() : this.#desktop.contextMenu;
    if (!menu) throw new Error(`There is no ${name} menu`);
    return menu;
  }
}

/** The windows of the overlay never take the focus. */
function isOrdinary(window: BrowserWindow): boolean {
  return window.isFocusable();
}

function shownOverlay(): BrowserWindow[] {
  return BrowserWindow.getAllWindows().filter((window) => !isOrdinary(window) && window.isVisible());
}

function toEntry({ label, type, enabled, checked, submenu }: MenuItem): MenuEntry {
  return { label, type, enabled, checked, submenu: submenu?.items.map(toEntry) ?? [] };
}
