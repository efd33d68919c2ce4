import type { Protocol } from 'devtools-protocol';
import type { BrowserWindowConstructorOptions, Rectangle } from 'electron';
import { headlessScreen } from '../browser/headless-screen.ts';
import type { Page } from '../browser/page.ts';
import { isHeadless } from '../browser/running-browser.ts';

interface State {
  isShown: boolean;
  isMinimized: boolean;
  isMaximized: boolean;
  isFullScreen: boolean;
}

/** Where a window stands on the screen. Chromium follows as soon as it has opened the window. */
export class WindowFrame {
  #bounds: Partial<Rectangle>;
  #state: State;
  #hasBeenShown: boolean;
  #page: Page | undefined;
  /** The browser's own bars, where it has some; no size that the application asks for includes them. */
  #toolbarHeight = 0;
  #isOutdated = false;
  #isFollowing = false;

  constructor({ x, y, width = 800, height = 600, show = true }: BrowserWindowConstructorOptions) {
    this.#bounds = { x, y, width, height };
    this.#state = { isShown: show, isMinimized: false, isMaximized: false, isFullScreen: false };
    this.#hasBeenShown = show;
  }

  get bounds(): Rectangle {
    const { x = 0, y = 0, width = 0, height = 0 } = this.#bounds;
    return { x, y, width, height };
  }

  set bounds(bounds: Partial<Rectangle>) {
    this.#bounds = { ...this.#bounds, ...bounds };
    void this.#follow();
  }

  get state(): Readonly<State> {
    return this.#state;
  }

  change(state: Partial<State>): void {
    this.#state = { ...this.#state, ...state };
    this.#hasBeenShown ||= this.#state.isShown;
    void this.#follow();
  }

  async attach(page: Page): Promise<void> {
    if (isHeadless()) this.#toolbarHeight = await page.window.measureToolbar();
    else await this.#center(page);
    this.#page = page;
    await this.#follow();
  }

  /** As Electron does with windows that are not told where to stand. */
  async #center(page: Page): Promise<void> {
    const { x, y, width = 0, height = 0 } = this.#bounds;
    if (x !== undefined && y !== undefined) return;
    const area = await page.window.workArea();
    const size = { width: Math.min(width, area.width), height: Math.min(height, area.height) };
    this.#bounds = {
      ...size,
      x: x ?? area.left + Math.round((area.width - size.width) / 2),
      y: y ?? area.top + Math.round((area.height - size.height) / 2),
    };
  }

  /** One change after the other, each to what is wanted by then. */
  async #follow(): Promise<void> {
    this.#isOutdated = true;
    if (this.#isFollowing || !this.#page) return;
    this.#isFollowing = true;
    try {
      while (this.#isOutdated) {
        // What the application says in one go counts as a whole.
        await undefined;
        this.#isOutdated = false;
        await this.#page.window.place(this.#wantedState(), this.#wantedBounds());
      }
    } catch (error) {
      if (!this.#page.isClosed) console.error('A window did not take its place:', error);
    } finally {
      this.#isFollowing = false;
    }
  }

  #wantedState(): Protocol.Browser.WindowState {
    const { isShown, isMinimized, isMaximized, isFullScreen } = this.#state;
    if (isMinimized) return 'minimized';
    // Nobody sees it, and one that comes back from elsewhere would forget the size that it was given.
    if (isHeadless()) return 'normal';
    // Chromium has no windows that are open but not there. One that waits to be shown for the first time stands
    // there empty; to put it aside and bring it back would take longer than it waits.
    if (!isShown) return this.#hasBeenShown ? 'minimized' : 'normal';
    if (isFullScreen) return 'fullscreen';
    return isMaximized ? 'maximized' : 'normal';
  }

  #wantedBounds(): Protocol.Browser.Bounds {
    const isLarge = this.#state.isMaximized || this.#state.isFullScreen;
    const { x: left, y: top, width, height = 0 } = isLarge && isHeadless() ? headlessScreen : this.#bounds;
    return { left, top, width, height: height + this.#toolbarHeight };
  }
}
