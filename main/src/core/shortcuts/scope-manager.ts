import type { BrowserWindow, Input, WebContents } from 'electron';
import { createSender } from '../ipc/senders.ts';
import { closesActivePanel, commandOf } from './key-map.ts';

interface PageShortcuts {
  scope: string | null;
  closesPanels: boolean;
  /** The key that closed the last panel has not been released yet. */
  isHoldingPanelKey: boolean;
}

const nothingDeclared: PageShortcuts = { scope: null, closesPanels: false, isHoldingPanelKey: false };

/** Lets the active part of a page override shortcuts of the menu. */
export class ShortcutScopeManager {
  readonly #shortcuts = new WeakMap<WebContents, PageShortcuts>();
  readonly #platform: NodeJS.Platform;

  constructor(platform: NodeJS.Platform = process.platform) {
    this.#platform = platform;
  }

  attachWindow(window: BrowserWindow): void {
    const shortcuts = { ...nothingDeclared };
    this.#shortcuts.set(window.webContents, shortcuts);
    const listenTo = (page: WebContents) =>
      page.on('before-input-event', (event, input) => {
        const send = this.#overrideOf(window, shortcuts, input);
        page.setIgnoreMenuShortcuts(send !== null);
        if (!send) return;
        event.preventDefault();
        send();
      });
    listenTo(window.webContents);
    // Keys that are pressed in an embedded web page arrive only there.
    window.webContents.on('did-attach-webview', (_event, guest) => listenTo(guest));
    // A new document starts without the declarations of the old one.
    window.webContents.on('did-navigate', () => Object.assign(shortcuts, nothingDeclared));
  }

  setScope(page: WebContents, scope: string | null): void {
    const shortcuts = this.#shortcuts.get(page);
    if (shortcuts) shortcuts.scope = scope;
  }

  setCloseActivePanelShortcutEnabled(page: WebContents, enabled: boolean): void {
    const shortcuts = this.#shortcuts.get(page);
    if (shortcuts) shortcuts.closesPanels = enabled;
  }

  /** The action that replaces the default one; null leaves the key to the page and the menu. */
  #overrideOf(window: BrowserWindow, shortcuts: PageShortcuts, input: Input): (() => void) | null {
    if (input.type !== 'keyDown') return null;
    if (closesActivePanel(input, this.#platform)) {
      // Holding the key down closes only one panel, and never the window after the last panel.
      if (input.isAutoRepeat && shortcuts.isHoldingPanelKey) return () => {};
      shortcuts.isHoldingPanelKey = shortcuts.closesPanels;
      return shortcuts.closesPanels ? () => createSender(window).app.closeActivePanelShortcut() : null;
    }
    const { scope } = shortcuts;
    const command = scope && commandOf(input, scope, this.#platform);
    return command ? () => createSender(window).app.shortcutOverrideCommand(scope, command) : null;
  }
}
