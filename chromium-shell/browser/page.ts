import { EventEmitter } from 'node:events';
import type { Protocol } from 'devtools-protocol';
import type { HandlerDetails } from 'electron';
import type { DevToolsSession } from './devtools-connection.ts';
import { PageWindow } from './page-window.ts';

export interface WantedWindow {
  /** As Chromium knows it. */
  url: string;
  frameName: string;
  features: string;
  disposition: HandlerDetails['disposition'];
  /** Chromium itself sends the new page there, which no application's scheme survives. */
  isLink: boolean;
}

interface PageEvents {
  /** This page has opened another one, which waits for `resume()` too. */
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

/** Of links that are pressed with a key or the middle button. */
const LINK_DISPOSITIONS: Partial<
  Record<Protocol.Page.ClientNavigationDisposition, HandlerDetails['disposition']>
> = { newTab: 'background-tab', newWindow: 'new-window' };

/** A top-level page of the browser. A new one stands still until `resume()`, so that it can be prepared. */
export class Page extends EventEmitter<PageEvents> {
  /** Also the id of its main frame. */
  readonly targetId: string;
  /** What it shows before it is sent anywhere. */
  readonly initialUrl: string;
  readonly session: DevToolsSession;
  readonly window: PageWindow;
  readonly #browser: DevToolsSession;
  isRefused = false;
  isClosed = false;
  #standsStill = true;
  /** What the page asked for right before the new page appears. */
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

  /** Closes it without asking. It may have gone already. */
  async close(): Promise<void> {
    // One that still stands still holds up the page that opened it, for good if it closes like that.
    if (this.#standsStill) await this.resume().catch(() => {});
    await this.#browser.send('Target.closeTarget', { targetId: this.targetId }).catch(() => {});
  }

  /** Closes a new page; the browser asks no site for what it was to show. */
  async refuse(): Promise<void> {
    this.isRefused = true;
    await this.close();
  }
}
