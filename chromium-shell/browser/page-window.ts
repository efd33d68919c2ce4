import { setTimeout as sleep } from 'node:timers/promises';
import type { Protocol } from 'devtools-protocol';
import type { DevToolsSession } from './devtools-connection.ts';

type Bounds = Protocol.Browser.Bounds;

/** Some window managers never do what they are asked for, and there may be none. */
const ANSWER_TIME_LIMIT_MS = 1000;
const PAUSE_MS = 10;

/** The browser's window around a page. */
export class PageWindow {
  readonly #targetId: string;
  readonly #page: DevToolsSession;
  readonly #browser: DevToolsSession;

  constructor(targetId: string, page: DevToolsSession, browser: DevToolsSession) {
    this.#targetId = targetId;
    this.#page = page;
    this.#browser = browser;
  }

  /** How much of its height is not the page's. */
  async measureToolbar(): Promise<number> {
    const [{ bounds }, { cssLayoutViewport }] = await Promise.all([
      this.#find(),
      this.#page.send('Page.getLayoutMetrics'),
    ]);
    return (bounds.height ?? 0) - cssLayoutViewport.clientHeight;
  }

  /**
   * Resolves once the window is there. Chromium takes a size or another state for a window in its normal state alone,
   * and learns of its states from the window manager, which comes to it later.
   */
  async place(wanted: Bounds): Promise<void> {
    const { windowId, bounds } = await this.#find();
    if (bounds.windowState !== 'normal' && bounds.windowState !== wanted.windowState) {
      await this.#set(windowId, { windowState: 'normal' });
      await this.#reaches(windowId, 'normal');
    }
    await this.#set(windowId, wanted);
    if (wanted.windowState !== 'maximized' || (await this.#reaches(windowId, 'maximized'))) return;
    // Refused where the window manager has done it in this moment.
    await this.#set(windowId, await this.#workArea()).catch(() => {});
  }

  #find(): Promise<Protocol.Browser.GetWindowForTargetResponse> {
    return this.#browser.send('Browser.getWindowForTarget', { targetId: this.#targetId });
  }

  async #set(windowId: number, bounds: Bounds): Promise<void> {
    await this.#browser.send('Browser.setWindowBounds', { windowId, bounds });
  }

  async #reaches(windowId: number, state: Bounds['windowState']): Promise<boolean> {
    const deadline = performance.now() + ANSWER_TIME_LIMIT_MS;
    while (performance.now() < deadline) {
      const { bounds } = await this.#browser.send('Browser.getWindowBounds', { windowId });
      if (bounds.windowState === state) return true;
      await sleep(PAUSE_MS);
    }
    return false;
  }

  /** The screen without the bars that the desktop keeps on it. */
  async #workArea(): Promise<Bounds> {
    const { result } = await this.#page.send('Runtime.evaluate', {
      expression: `({ left: screen.availLeft, top: screen.availTop, width: screen.availWidth, height: screen.availHeight })`,
      returnByValue: true,
    });
    return result.value;
  }
}
