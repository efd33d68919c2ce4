import { setTimeout as sleep } from 'node:timers/promises';
import { isDeepStrictEqual } from 'node:util';
import type { Protocol } from 'devtools-protocol';
import type { DevToolsSession } from './devtools-connection.ts';

type Bounds = Protocol.Browser.Bounds;
type State = NonNullable<Bounds['windowState']>;

/** Some window managers never do what they are asked for, and there may be none. */
const ANSWER_TIME_LIMIT_MS = 1000;
const PAUSE_MS = 10;

/** The browser's window around a page. */
export class PageWindow {
  readonly #targetId: string;
  readonly #page: DevToolsSession;
  readonly #browser: DevToolsSession;
  /** What the window was told last; since then the user may have moved it. */
  #bounds: Bounds | undefined;
  /** It only looks maximised, since nobody does it. */
  #isStretched = false;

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

  /** The screen without the bars that the desktop keeps on it. */
  async workArea(): Promise<{ left: number; top: number; width: number; height: number }> {
    const { screenInfos } = await this.#page.send('Emulation.getScreenInfos');
    const screen = screenInfos.find(({ isPrimary }) => isPrimary) ?? screenInfos[0];
    const { availLeft = 0, availTop = 0, availWidth = 0, availHeight = 0 } = screen ?? {};
    return { left: availLeft, top: availTop, width: availWidth, height: availHeight };
  }

  /**
   * Resolves once the window is there, with these bounds in its normal state. Chromium takes bounds and other states for
   * a window in that state alone, and learns of its states from the window manager, which comes to it later.
   */
  async place(state: State, wanted: Bounds): Promise<void> {
    const { windowId, bounds } = await this.#find();
    const current = bounds.windowState;
    if (current === state && state !== 'normal') return;
    if (current !== 'normal') {
      await this.#set(windowId, { windowState: 'normal' });
      await this.#reaches(windowId, 'normal');
    }
    if (!isDeepStrictEqual(wanted, this.#bounds) || (this.#isStretched && state === 'normal')) {
      await this.#set(windowId, wanted);
      this.#bounds = wanted;
      this.#isStretched = false;
    }
    if (state === 'normal') return;
    await this.#set(windowId, { windowState: state });
    if (state === 'minimized' || (await this.#reaches(windowId, state))) return;
    // Refused where the window manager has done it in this moment.
    await this.#set(windowId, await this.workArea()).catch(() => {});
    this.#isStretched = true;
  }

  #find(): Promise<Protocol.Browser.GetWindowForTargetResponse> {
    return this.#browser.send('Browser.getWindowForTarget', { targetId: this.#targetId });
  }

  async #set(windowId: number, bounds: Bounds): Promise<void> {
    await this.#browser.send('Browser.setWindowBounds', { windowId, bounds });
  }

  async #stateOf(windowId: number): Promise<State | undefined> {
    const { bounds } = await this.#browser.send('Browser.getWindowBounds', { windowId });
    return bounds.windowState;
  }

  async #reaches(windowId: number, state: State): Promise<boolean> {
    const deadline = performance.now() + ANSWER_TIME_LIMIT_MS;
    while (performance.now() < deadline) {
      if ((await this.#stateOf(windowId)) === state) return true;
      await sleep(PAUSE_MS);
    }
    return false;
  }
}
