import type { Protocol } from 'devtools-protocol';
import type { BrowserWindowConstructorOptions, Rectangle } from 'electron';
import { headlessScreen } from '../browser/headless-screen.ts';
import type { Page } from '../browser/page.ts';
import { isHeadless } from '../browser/running-browser.ts';

type Size = 'normal' | 'maximized' | 'fullscreen';

/** Where a window stands on the screen. Chromium follows as soon as it has opened the window. */
export class WindowFrame {
  #bounds: Partial<Rectangle>;
  #size: Size = 'normal';
  #isMinimized = false;
  #isShown: boolean;
  #page: Page | undefined;
  /** Without a display, windows have tabs and an address bar, which no size that the application asks for includes. */
  #toolbarHeight = 0;

  constructor({ x, y, width = 800, height = 600, show = true }: BrowserWindowConstructorOptions) {
    this.#bounds = { x, y, width, height };
    this.#isShown = show;
  }

  get bounds(): Rectangle {
    const { x = 0, y = 0, width = 0, height = 0 } = this.#bounds;
    return { x, y, width, height };
  }

  set bounds(bounds: Partial<Rectangle>) {
    this.#bounds = { ...this.#bounds, ...bounds };
    this.#apply();
  }

  get size(): Size {
    return this.#size;
  }

  set size(size: Size) {
    this.#size = size;
    this.#apply();
  }

  get isMinimized(): boolean {
    return this.#isMinimized;
  }

  set isMinimized(isMinimized: boolean) {
    this.#isMinimized = isMinimized;
    this.#apply();
  }

  get isShown(): boolean {
    return this.#isShown;
  }

  set isShown(isShown: boolean) {
    this.#isShown = isShown;
    this.#apply();
  }

  async attach(page: Page): Promise<void> {
    if (isHeadless()) this.#toolbarHeight = await page.measureToolbar();
    this.#page = page;
    this.#apply();
  }

  #apply(): void {
    // The window may have closed meanwhile.
    this.#page?.setWindowBounds(this.#wantedBounds()).catch(() => {});
  }

  #wantedBounds(): Protocol.Browser.Bounds {
    // Chromium has no windows that are open but not there, so a hidden one is put aside. Without a display
    // nobody sees it anyway, and one that comes back from there would forget the size that it was given.
    if (this.#isMinimized || (!this.#isShown && !isHeadless())) return { windowState: 'minimized' };
    if (!isHeadless() && this.#size !== 'normal') return { windowState: this.#size };
    const { x: left, y: top, width, height = 0 } = this.#size === 'normal' ? this.#bounds : headlessScreen;
    return { windowState: 'normal', left, top, width, height: height + this.#toolbarHeight };
  }
}
