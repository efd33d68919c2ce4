import type { EventEmitter } from 'node:events';
import type { Protocol } from 'devtools-protocol';
import type { Page } from '../browser/page.ts';
import type { PageOrigins } from '../browser/page-origins.ts';
import { announce } from '../environment/announce.ts';
import { LoadError } from './load-error.ts';

type Waiting = Pick<PromiseWithResolvers<void>, 'resolve' | 'reject'> & { address: string };

/** Chromium asks before it loads these; what it hands to other programs, it never asks for. */
const LOADED_SCHEMES = /^(https?|about|blob|data|file|javascript):/i;

/** Announces where a page's frames go, in Electron's order, and stops what a listener prevents. */
export class PageNavigation {
  readonly #page: Page;
  readonly #origins: PageOrigins;
  readonly #events: EventEmitter;
  /** Frames that a page sends somewhere, as opposed to the application, and whether that is decided. */
  readonly #sentByPage = new Map<string, boolean>();
  /** Addresses with the application's own schemes, on which frames are about to set out. */
  readonly #ownAddresses = new Map<string, string>();
  /** By the loader of a document that did not come. */
  readonly #failures = new Map<string, string>();
  /** By the loader of the document that somebody waits for. */
  readonly #waiting = new Map<string, Waiting>();
  #loader = '';
  /** From the empty page that every window begins with. */
  #hasSetOut = false;
  #hasFinished = false;
  #hasFailed = false;
  #isSentByApplication = false;
  /** The application has said where to go, and Chromium has not set out yet. */
  #isAboutToLeave = false;
  /** Of the document in the main frame, in the application's form; empty until the first one is there. */
  url = '';

  constructor(page: Page, origins: PageOrigins, events: EventEmitter) {
    this.#page = page;
    this.#origins = origins;
    this.#events = events;
    const { session } = page;
    session.on('Page.frameRequestedNavigation', (event) => this.#onRequested(event));
    session.on('Page.frameStartedNavigating', ({ frameId, url, navigationType }) => {
      if (frameId === page.targetId) this.#isAboutToLeave = false;
      this.#takeOver(frameId, url);
      const isLoaded = url !== page.initialUrl && LOADED_SCHEMES.test(url);
      if (!isLoaded || /sameDocument/i.test(navigationType)) return;
      this.#hasSetOut = true;
      this.#announce('did-start-navigation', frameId, url);
    });
    session.on('Page.navigatedWithinDocument', (event) => this.#onMovedWithinDocument(event));
    session.on('Page.frameNavigated', ({ frame }) => this.#onCommitted(frame));
    session.on('Page.frameStoppedLoading', ({ frameId }) => {
      this.#sentByPage.delete(frameId);
      // What is told of the document before comes late: the page is under way again.
      if (frameId === page.targetId && !this.#isAboutToLeave) this.#onStopped();
    });
    session.on('Inspector.targetCrashed', () => this.#abandonLoads());
    session.on('Network.loadingFailed', ({ requestId, type, errorText }) => {
      if (type === 'Document') this.#failures.set(requestId, errorText);
    });
    session.on('Page.domContentEventFired', () => {
      if (this.url) announce(events, 'dom-ready');
    });
    session.on('Page.loadEventFired', () => this.#onFinished());
  }

  /** Settles once the document and everything in it is there. */
  async load(address: string): Promise<void> {
    const url = this.#origins.toServed(address);
    const { errorText, loaderId } = await this.#leave(() =>
      this.#page.session.send('Page.navigate', { url }),
    );
    if (errorText) throw new LoadError(errorText, address);
    // An address that only differs in its fragment needs no loader.
    if (!loaderId || (loaderId === this.#loader && this.#hasFinished)) return;
    const { promise, ...settle } = Promise.withResolvers<void>();
    this.#waiting.set(loaderId, { ...settle, address });
    await promise;
  }

  async reload(): Promise<void> {
    await this.#leave(() => this.#page.session.send('Page.reload'));
  }

  async #leave<Answer>(send: () => Promise<Answer>): Promise<Answer> {
    this.#isSentByApplication = true;
    this.#isAboutToLeave = true;
    try {
      return await send();
    } finally {
      this.#isAboutToLeave = false;
    }
  }

  /** Whether the document in the main frame is to be replaced by another. */
  get isLeaving(): boolean {
    return this.#isSentByApplication || this.#sentByPage.has(this.#page.targetId);
  }

  /** Whether a frame may go where this document request leads. */
  allows({ frameId, request, redirectedRequestId }: Protocol.Fetch.RequestPausedEvent): boolean {
    if (redirectedRequestId) return this.#announce('will-redirect', frameId, request.url);
    return this.#sentByPage.get(frameId) !== false || this.#allowsPage(frameId, request.url);
  }

  close(): void {
    this.#abandonLoads();
  }

  #onRequested({ frameId, url, disposition }: Protocol.Page.FrameRequestedNavigationEvent): void {
    if (disposition !== 'currentTab') return;
    const servedUrl = this.#origins.toServed(url);
    const isAskedFor = servedUrl === url && LOADED_SCHEMES.test(url);
    this.#sentByPage.set(frameId, !isAskedFor);
    if (!isAskedFor && this.#allowsPage(frameId, url) && servedUrl !== url)
      this.#ownAddresses.set(frameId, url);
  }

  /**
   * Chromium does not know the application's schemes: it needs the address that stands for this one. It takes that
   * only once it has set out, or else its own attempt would come last and win.
   */
  #takeOver(frameId: string, url: string): void {
    if (this.#ownAddresses.get(frameId) !== url) return;
    this.#ownAddresses.delete(frameId);
    const address = { url: this.#origins.toServed(url), frameId };
    // The frame may have gone.
    this.#page.session.send('Page.navigate', address).catch(() => {});
  }

  #onMovedWithinDocument({ frameId, url }: Protocol.Page.NavigatedWithinDocumentEvent): void {
    const isMainFrame = frameId === this.#page.targetId;
    const address = this.#origins.toOriginal(url);
    if (isMainFrame) this.url = address;
    this.#announce('did-start-navigation', frameId, url, true);
    announce(this.#events, 'did-navigate-in-page', {}, address, isMainFrame);
  }

  #onCommitted(frame: Protocol.Page.Frame): void {
    const failure = frame.unreachableUrl && (this.#failures.get(frame.loaderId) ?? 'net::ERR_FAILED');
    this.#failures.clear();
    if (frame.url === this.#page.initialUrl) return;
    const url = this.#origins.toOriginal(frame.unreachableUrl ?? frame.url + (frame.urlFragment ?? ''));
    const isMainFrame = frame.parentId === undefined;
    if (isMainFrame) {
      this.url = url;
      this.#loader = frame.loaderId;
      this.#hasFinished = false;
      this.#hasFailed = Boolean(failure);
      this.#abandonLoads(this.#loader);
    }
    if (failure) {
      const { errno, code } = new LoadError(failure, url);
      announce(this.#events, 'did-fail-load', {}, errno, code, url, isMainFrame);
    } else if (isMainFrame) announce(this.#events, 'did-navigate', {}, url);
  }

  #onFinished(): void {
    if (!this.url) return;
    this.#hasFinished = true;
    if (!this.#hasFailed) announce(this.#events, 'did-finish-load');
    this.#waiting.get(this.#loader)?.resolve();
    this.#waiting.delete(this.#loader);
  }

  #onStopped(): void {
    this.#isSentByApplication = false;
    // The page itself can stop its document halfway.
    if (!this.#hasFinished) this.#abandon(this.#loader);
    if (this.#hasSetOut) announce(this.#events, 'did-stop-loading');
  }

  #abandonLoads(exceptLoader?: string): void {
    for (const loader of this.#waiting.keys()) if (loader !== exceptLoader) this.#abandon(loader);
  }

  #abandon(loader: string): void {
    const waiting = this.#waiting.get(loader);
    this.#waiting.delete(loader);
    waiting?.reject(new LoadError('net::ERR_ABORTED', waiting.address));
  }

  #allowsPage(frameId: string, url: string): boolean {
    const isAllowed = this.#announce('will-frame-navigate', frameId, url);
    if (frameId !== this.#page.targetId) return isAllowed;
    return isAllowed && this.#announce('will-navigate', frameId, url);
  }

  #announce(event: string, frameId: string, servedUrl: string, isSameDocument = false): boolean {
    const url = this.#origins.toOriginal(servedUrl);
    const isMainFrame = frameId === this.#page.targetId;
    const details = { url, isSameDocument, isMainFrame, frame: null, initiator: null };
    return announce(this.#events, event, details, url, isSameDocument, isMainFrame);
  }
}
