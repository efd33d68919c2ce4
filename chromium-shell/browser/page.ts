import { EventEmitter } from 'node:events';
import type { Protocol } from 'devtools-protocol';
import type { HandlerDetails } from 'electron';
import type { DevToolsSession } from './devtools-connection.ts';
import { PageWindow } from './page-window.ts';

export interface WantedWindow {
  /** The address in Chromium's form. */
  url: string;
  frameName: string;
  features: string;
  disposition: HandlerDetails['disposition'];
  /** Opened by a link. Chromium navigates the new page itself, which fails for custom schemes. */
  isLink: boolean;
}

interface PageEvents {
  /** The page has opened another one, which waits for `resume()` as well. */
  popup: [page: Page, wanted: WantedWindow];
  closed: [];
}

const UNKNOWN_WINDOW: WantedWindow = {
  url: 'about:blank',
  frameName: '',
  features: '',
  disposition: 'other',
  isLink: false,
};

/** For links opened with a modifier key or the middle button. */
const LINK_DISPOSITIONS: Partial<
  Record<Protocol.Page.ClientNavigationDisposition, HandlerDetails['disposition']>
> = { newTab: 'background-tab', newWindow: 'new-window' };

/** A top-level page of the browser. New pages are paused until `resume()`, so that they can be set up. */
export class Page extends EventEmitter<PageEvents> {
  /** Also the id of the main frame. */
  readonly targetId: string;
  /** The address before the first navigation. */
  readonly initialUrl: string;
  readonly session: DevToolsSession;
  readonly window: PageWindow;
  readonly #browser: DevToolsSession;
  isRefused = false;
  isClosed = false;
  #standsStill = true;
  /** The parameters of `window.open`, which arrive before the new page. */
  #wantedWindow: WantedWindow | undefined;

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
    this.window = new PageWindow(targetId, session, browser);
    this.once('closed', () => {
      this.isClosed = true;
    });
    session.on('Page.windowOpen', ({ url, windowName, windowFeatures }) => {
      const disposition = windowFeatures.includes('menubar') ? 'foreground-tab' : 'new-window';
      const features = windowFeatures.join();
      this.#wantedWindow = { url, frameName: windowName, features, disposition, isLink: false };
    });
    session.on('Page.frameRequestedNavigation', ({ url, disposition: clientDisposition }) => {
      const disposition = LINK_DISPOSITIONS[clientDisposition];
      if (disposition) this.#wantedWindow = { url, frameName: '', features: '', disposition, isLink: true };
    });
  }

  get wantsWindow(): boolean {
    return this.#wantedWindow !== undefined;
  }

  receivePopup(popup: Page): void {
    this.emit('popup', popup, this.#wantedWindow ?? UNKNOWN_WINDOW);
    this.#wantedWindow = undefined;
  }

  async resume(): Promise<void> {
    this.#standsStill = false;
    await this.session.send('Runtime.runIfWaitingForDebugger');
  }

  /** Closes the page without `beforeunload`. It may already be closed. */
  async close(): Promise<void> {
    // Closing a paused page would block its opener for ever.
    if (this.#standsStill) await this.resume().catch(() => {});
    await this.#browser.send('Target.closeTarget', { targetId: this.targetId }).catch(() => {});
  }

  /** Closes a new page before it sends any request. */
  async refuse(): Promise<void> {
    this.isRefused = true;
    await this.close();
  }
}
