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

/** Drawn by window managers above the place that Chromium asks for. */
const TITLE_BAR_HEIGHT = 32;

/** The position and size of a window. Changes are applied once Chromium has opened it. */
export class WindowFrame {
  #bounds: Partial<Rectangle>;
  #state: State;
  #hasBeenShown: boolean;
  #page: Page | undefined;
  /** Height of the browser's own bars, which are not part of the requested size. */
  #toolbarHeight = 0;
  #isOutdated = false;
  #isFollowing = false;
  readonly #isHeadless: boolean;

  constructor({
    x,
    y,
    width = 800,
    height = 600,
    show = true,
    transparent = false,
  }: BrowserWindowConstructorOptions) {
    this.#isHeadless = transparent || isHeadless();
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
    if (this.#isHeadless) this.#toolbarHeight = await page.window.measureToolbar();
    else await this.#center(page);
    this.#page = page;
    await this.#follow();
  }

  /** Like Electron, if the application sets no position. */
  async #center(page: Page): Promise<void> {
    const { x, y, width = 0, height = 0 } = this.#bounds;
    if (x !== undefined && y !== undefined) return;
    const area = await page.window.workArea();
    area.top += TITLE_BAR_HEIGHT;
    area.height -= TITLE_BAR_HEIGHT;
    const size = { width: Math.min(width, area.width), height: Math.min(height, area.height) };
    this.#bounds = {
      ...size,
      x: x ?? area.left + Math.round((area.width - size.width) / 2),
      y: y ?? area.top + Math.round((area.height - size.height) / 2),
    };
  }

  /** Applies changes one after the other, always the latest ones. */
  async #follow(): Promise<void> {
    this.#isOutdated = true;
    if (this.#isFollowing || !this.#page) return;
    this.#isFollowing = true;
    try {
      while (this.#isOutdated) {
        // Combines all changes of the same tick.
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
    // Headless windows have no visible state, and Chromium would forget their size.
    if (this.#isHeadless) return 'normal';
    // Chromium can't hide windows. A window that is shown for the first time soon stays open while it is
    // empty, because minimising and restoring it takes longer.
    if (!isShown) return this.#hasBeenShown ? 'minimized' : 'normal';
    if (isFullScreen) return 'fullscreen';
    return isMaximized ? 'maximized' : 'normal';
  }

  #wantedBounds(): Protocol.Browser.Bounds {
    const isLarge = this.#state.isMaximized || this.#state.isFullScreen;
    const {
      x: left,
      y: top,
      width,
      height = 0,
    } = isLarge && this.#isHeadless ? headlessScreen : this.#bounds;
    return { left, top, width, height: height + this.#toolbarHeight };
  }
}
