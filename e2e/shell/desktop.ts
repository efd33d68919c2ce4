import { app, dialog, type JumpListCategory, Menu, Notification, shell } from 'electron';
import { createDialog } from '#chromium-shell/system/dialog/create-dialog.ts';
import type { DialogAnswer, DialogQuestion } from '#chromium-shell/system/dialog/dialog-question.ts';

export interface Desktop {
  dialogs: DialogQuestion[];
  /** Each for the next dialog that it suits; without one a dialog is cancelled. */
  dialogAnswers: DialogAnswer[];
  notifications: Set<Notification>;
  /** Links, files and folders. */
  opened: string[];
  /** The one that is open. */
  contextMenu: Menu | null;
  closeContextMenu(): void;
  /** Files that pages let go of outside the application. */
  dragged: string[];
  jumpList: JumpListCategory[] | null;
}

/**
 * Takes what the application shows and hands over outside its windows, in the place of the real desktop, which
 * learns of nothing. Knows no more than Electron's own interface, so that it serves whatever offers that.
 */
export function replaceDesktop(): Desktop {
  const desktop: Desktop = {
    dialogs: [],
    dialogAnswers: [],
    notifications: new Set(),
    opened: [],
    contextMenu: null,
    closeContextMenu() {},
    dragged: [],
    jumpList: null,
  };

  const answeredDialog = createDialog((question) => {
    desktop.dialogs.push(question);
    const index = desktop.dialogAnswers.findIndex((answer) => suits(answer, question));
    return index === -1 ? {} : (desktop.dialogAnswers.splice(index, 1)[0] ?? {});
  });
  Object.assign(dialog, answeredDialog);

  Notification.prototype.show = function () {
    desktop.notifications.add(this);
  };
  Notification.prototype.close = function () {
    if (desktop.notifications.delete(this)) this.emit('close', {});
  };

  shell.openExternal = async (url) => {
    desktop.opened.push(new URL(url).href);
  };
  shell.openPath = async (path) => {
    desktop.opened.push(path);
    return '';
  };
  shell.showItemInFolder = (path) => {
    desktop.opened.push(path);
  };

  Menu.prototype.popup = function ({ callback } = {}) {
    desktop.closeContextMenu();
    desktop.contextMenu = this;
    this.emit('menu-will-show', {});
    desktop.closeContextMenu = () => {
      desktop.contextMenu = null;
      desktop.closeContextMenu = () => {};
      this.emit('menu-will-close', {});
      callback?.();
    };
  };
  app.on('web-contents-created', (_event, page) => {
    page.startDrag = ({ file, files = [file] }) => {
      desktop.dragged.push(...files);
    };
  });
  app.setJumpList = (categories) => {
    desktop.jumpList = categories;
    return 'ok';
  };
  // The links of the machine's user stay with the application that has them.
  app.setAsDefaultProtocolClient = () => true;

  return desktop;
}

/** A message that comes up by itself must not take the answer to the dialog that is about to be opened. */
function suits({ button, paths }: DialogAnswer, { kind, buttons }: DialogQuestion): boolean {
  if (paths) return kind === 'open' || kind === 'save';
  return button === undefined || buttons.includes(button);
}
