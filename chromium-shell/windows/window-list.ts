import { EventEmitter } from 'node:events';
import type { BrowserWindow } from './browser-window.ts';

interface WindowListEvents {
  created: [window: BrowserWindow];
  focus: [window: BrowserWindow];
  blur: [window: BrowserWindow];
  'close-prevented': [window: BrowserWindow];
  closed: [window: BrowserWindow];
}

/** The open windows in the order of their last use. */
class WindowList extends EventEmitter<WindowListEvents> {
  #windows: readonly BrowserWindow[] = [];
  #focused: BrowserWindow | null = null;

  /** Oldest first. */
  get all(): BrowserWindow[] {
    return this.#windows.toSorted((one, other) => one.id - other.id);
  }

  get focused(): BrowserWindow | null {
    return this.#focused;
  }

  add(window: BrowserWindow): void {
    this.#windows = [window, ...this.#windows];
    this.emit('created', window);
  }

  /** The window that was used before it comes forward. */
  remove(window: BrowserWindow): void {
    this.#windows = this.#windows.filter((other) => other !== window);
    if (this.#focused !== window) return;
    this.#focused = null;
    const next = this.#windows.findLast((other) => other.isVisible());
    if (next) this.focus(next);
  }

  focus(window: BrowserWindow): void {
    if (this.#focused === window) return;
    this.blur();
    this.#windows = [...this.#windows.filter((other) => other !== window), window];
    this.#focused = window;
    window.emit('focus', {});
    this.emit('focus', window);
  }

  blur(): void {
    const window = this.#focused;
    if (!window) return;
    this.#focused = null;
    window.emit('blur', {});
    this.emit('blur', window);
  }
}

export const windowList = new WindowList();
