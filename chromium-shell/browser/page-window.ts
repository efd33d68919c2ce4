import { setTimeout as sleep } from 'node:timers/promises';
import { isDeepStrictEqual } from 'node:util';
import type { Protocol } from 'devtools-protocol';
import type { DevToolsSession } from './devtools-connection.ts';

type Bounds = Protocol.Browser.Bounds;
type State = NonNullable<Bounds['windowState']>;

/** Some window managers never carry out a request, and there may be none. */
const ANSWER_TIME_LIMIT_MS = 1000;
const PAUSE_MS = 10;

/** The browser window of a page. */
export class PageWindow {
  readonly #targetId: string;
  readonly #page: DevToolsSession;
  readonly #browser: DevToolsSession;
  /** The last requested bounds. The user may have moved the window since. */
  #bounds: Bounds | undefined;
  /** Resized to fill the screen, because no window manager maximises windows. */
  #isStretched = false;

  constructor(targetId: string, page: DevToolsSession, browser: DevToolsSession) {
    this.#targetId = targetId;
    this.#page = page;
    this.#browser = browser;
  }

  /** Height of the browser's own bars. */
  async measureToolbar(): Promise<number> {
    const [{ bounds }, { cssLayoutViewport }] = await Promise.all([
      this.#find(),
      this.#page.send('Page.getLayoutMetrics'),
    ]);
    return (bounds.height ?? 0) - cssLayoutViewport.clientHeight;
  }

  /** The screen without panels of the desktop. */
  async workArea(): Promise<{ left: number; top: number; width: number; height: number }> {
    const { screenInfos } = await this.#page.send('Emulation.getScreenInfos');
    const screen = screenInfos.find(({ isPrimary }) => isPrimary) ?? screenInfos[0];
    const { availLeft = 0, availTop = 0, availWidth = 0, availHeight = 0 } = screen ?? {};
    return { left: availLeft, top: availTop, width: availWidth, height: availHeight };
  }

  /**
   * Resolves once the window has this state, and these bounds in its normal state. Chromium only accepts
   * bounds and state changes for normal windows, and learns of changes by the window manager with a delay.
   */
  async place(state: State, wanted: Bounds): Promise<void> {
    const { windowId, bounds } = await this.#find();
    // A window that was minimised right after it had filled the screen may have forgotten its size.
    if (bounds.width === 1) this.#bounds = undefined;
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
    // Fails if the window manager has changed the state at the same moment.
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
