import { EventEmitter } from 'node:events';
import type { Protocol } from 'devtools-protocol';
import type { DevToolsSession } from './devtools-connection.ts';

interface PageEvents {
  /** This page has opened another one, which waits for `resume()` too. */
  popup: [page: Page];
  closed: [];
}

/** A top-level page of the browser. A new one stands still until `resume()`, so that it can be prepared. */
export class Page extends EventEmitter<PageEvents> {
  /** Also the id of its main frame. */
  readonly targetId: string;
  /** What it shows before it is sent anywhere. */
  readonly initialUrl: string;
  readonly session: DevToolsSession;
  readonly #browser: DevToolsSession;

  constructor(
    { targetId, url }: Protocol.Target.TargetInfo,
    session: DevToolsSession,
    browser: DevToolsSession,
  ) {
    super();
    this.targetId = targetId;
    this.initialUrl = url;
    this.session = session;
    this.#browser = browser;
  }

  async resume(): Promise<void> {
    await this.session.send('Runtime.runIfWaitingForDebugger');
  }

  /** How much of the window's height is not the page's. */
  async measureToolbar(): Promise<number> {
    const [{ bounds }, { cssLayoutViewport }] = await Promise.all([
      this.#browser.send('Browser.getWindowForTarget', { targetId: this.targetId }),
      this.session.send('Page.getLayoutMetrics'),
    ]);
    return (bounds.height ?? 0) - cssLayoutViewport.clientHeight;
  }

  async setWindowBounds(bounds: Protocol.Browser.Bounds): Promise<void> {
    const { windowId } = await this.#browser.send('Browser.getWindowForTarget', { targetId: this.targetId });
    await this.#browser.send('Browser.setWindowBounds', { windowId, bounds });
  }

  /** Closes it without asking. It may have gone already. */
  async close(): Promise<void> {
    // A page that closes while it still stands still may hold up the one that opened it for ever.
    const resuming = this.resume();
    const closing = this.#browser.send('Target.closeTarget', { targetId: this.targetId });
    await Promise.allSettled([resuming, closing]);
  }
}
