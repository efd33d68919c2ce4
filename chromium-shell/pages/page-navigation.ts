import type { EventEmitter } from 'node:events';
import type { Protocol } from 'devtools-protocol';
import type { Page } from '../browser/page.ts';
import type { PageOrigins } from '../browser/page-origins.ts';
import { announce } from './cancellable-event.ts';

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
  /** By the loader of the document that somebody waits for. */
  readonly #waiting = new Map<string, Waiting>();
  #loader = '';
  #hasFinished = false;
  #isSentByApplication = false;
  /** Of the document in the main frame, in the application's form; empty until the first one is there. */
  url = '';

  constructor(page: Page, origins: PageOrigins, events: EventEmitter) {
    this.#page = page;
    this.#origins = origins;
    this.#events = events;
    const { session } = page;
    session.on('Page.frameRequestedNavigation', (event) => this.#onRequested(event));
    session.on('Page.frameStartedNavigating', ({ frameId, url, navigationType }) => {
      const isLoaded = url !== page.initialUrl && LOADED_SCHEMES.test(url);
      if (isLoaded && !/sameDocument/i.test(navigationType))
        this.#announce('did-start-navigation', frameId, url);
    });
    session.on('Page.navigatedWithinDocument', (event) => this.#onMovedWithinDocument(event));
    session.on('Page.frameNavigated', ({ frame }) => this.#onCommitted(frame));
    session.on('Page.frameStoppedLoading', ({ frameId }) => {
      this.#sentByPage.delete(frameId);
      if (frameId !== page.targetId) return;
      this.#isSentByApplication = false;
      if (this.url) events.emit('did-stop-loading', {});
    });
    session.on('Page.domContentEventFired', () => {
      if (this.url) events.emit('dom-ready', {});
    });
    session.on('Page.loadEventFired', () => this.#onFinished());
  }

  /** Settles once the document and everything in it is there. */
  async load(address: string): Promise<void> {
    const url = this.#origins.toServed(address);
    this.#isSentByApplication = true;
    const { errorText, loaderId } = await this.#page.session.send('Page.navigate', { url });
    if (errorText) throw loadError(errorText, address);
    // An address that only differs in its fragment needs no loader.
    if (!loaderId || (loaderId === this.#loader && this.#hasFinished)) return;
    const { promise, ...settle } = Promise.withResolvers<void>();
    this.#waiting.set(loaderId, { ...settle, address });
    await promise;
  }

  async reload(): Promise<void> {
    this.#isSentByApplication = true;
    await this.#page.session.send('Page.reload');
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
    if (isAskedFor || !this.#allowsPage(frameId, url) || servedUrl === url) return;
    // Chromium does not know the application's schemes: it needs the address that stands for this one.
    this.#page.session.send('Page.navigate', { url: servedUrl, frameId }).catch(() => {});
  }

  #onMovedWithinDocument({ frameId, url }: Protocol.Page.NavigatedWithinDocumentEvent): void {
    const isMainFrame = frameId === this.#page.targetId;
    const address = this.#origins.toOriginal(url);
    if (isMainFrame) this.url = address;
    this.#announce('did-start-navigation', frameId, url, true);
    this.#events.emit('did-navigate-in-page', {}, address, isMainFrame);
  }

  #onCommitted(frame: Protocol.Page.Frame): void {
    if (frame.parentId || frame.url === this.#page.initialUrl) return;
    this.#loader = frame.loaderId;
    this.#hasFinished = false;
    this.#abandonLoads(this.#loader);
    this.url = this.#origins.toOriginal(frame.unreachableUrl ?? frame.url + (frame.urlFragment ?? ''));
    if (frame.unreachableUrl) this.#events.emit('did-fail-load', {}, -2, 'ERR_FAILED', this.url, true);
    else this.#events.emit('did-navigate', {}, this.url);
  }

  #onFinished(): void {
    if (!this.url) return;
    this.#hasFinished = true;
    this.#events.emit('did-finish-load', {});
    this.#waiting.get(this.#loader)?.resolve();
    this.#waiting.delete(this.#loader);
  }

  #abandonLoads(exceptLoader?: string): void {
    for (const [loader, { reject, address }] of this.#waiting) {
      if (loader === exceptLoader) continue;
      this.#waiting.delete(loader);
      reject(loadError('net::ERR_ABORTED', address));
    }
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

function loadError(errorText: string, url: string): Error {
  const code = errorText.replace('net::', '');
  return Object.assign(new Error(`${code} loading '${url}'`), { code, url });
}
