import type { BrowserWindow, Event, Input, WebContents } from 'electron';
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
    window.webContents.on('before-input-event', (event, input) =>
      this.#handleInput(window, shortcuts, event, input),
    );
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

  #handleInput(window: BrowserWindow, shortcuts: PageShortcuts, event: Event, input: Input): void {
    const send = this.#overrideOf(window, shortcuts, input);
    window.webContents.setIgnoreMenuShortcuts(send !== null);
    if (!send) return;
    event.preventDefault();
    send();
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
