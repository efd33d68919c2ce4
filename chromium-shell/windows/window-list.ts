import { EventEmitter } from 'node:events';
import { announce } from '../environment/announce.ts';

interface ListedWindow extends EventEmitter {
  id: number;
  isVisible(): boolean;
  isFocusable(): boolean;
}

interface WindowListEvents<Window> {
  created: [window: Window];
  focus: [window: Window];
  blur: [window: Window];
  'close-prevented': [window: Window];
  closed: [window: Window];
}

/** Open windows in the order of their last use. */
export class WindowList<Window extends ListedWindow> extends EventEmitter<WindowListEvents<Window>> {
  #windows: readonly Window[] = [];
  #focused: Window | null = null;

  /** Oldest first. */
  get all(): Window[] {
    return this.#windows.toSorted((one, other) => one.id - other.id);
  }

  /** The one in front last. */
  get stacked(): readonly Window[] {
    return this.#windows;
  }

  get focused(): Window | null {
    return this.#focused;
  }

  add(window: Window): void {
    this.#windows = [window, ...this.#windows];
    this.emit('created', window);
  }

  /** Focuses the window that was used before. */
  remove(window: Window): void {
    this.#windows = this.#windows.filter((other) => other !== window);
    if (this.#focused !== window) return;
    this.#focused = null;
    const next = this.#windows.findLast((other) => other.isVisible() && other.isFocusable());
    if (next) this.focus(next);
  }

  focus(window: Window): void {
    // A closed window may still send a focus event.
    if (this.#focused === window || !window.isFocusable() || !this.#windows.includes(window)) return;
    this.blur();
    this.#windows = [...this.#windows.filter((other) => other !== window), window];
    this.#focused = window;
    announce(window, 'focus');
    this.emit('focus', window);
  }

  blur(): void {
    const window = this.#focused;
    if (!window) return;
    this.#focused = null;
    announce(window, 'blur');
    this.emit('blur', window);
  }
}
