import type { EventEmitter } from 'node:events';
import type { Page } from '../browser/page.ts';
import { announce } from '../environment/announce.ts';
import type { PageMessages } from './page-messages.ts';
import type { PageNavigation } from './page-navigation.ts';

/** A page that hangs does not answer; it is then closed without it. */
const ANSWER_TIME_LIMIT_MS = 10_000;

interface PageLeavingOptions {
  navigation: PageNavigation;
  messages: PageMessages;
  /** Whether the user can close the page by its window. */
  isVisible: boolean;
  /** Emits `will-prevent-unload`, and `close-request` when the user closes the window. */
  events: EventEmitter;
}

/** Handles `beforeunload`, with which a page can prevent closing and navigation. */
export class PageLeaving {
  readonly #page: Page;
  readonly #options: PageLeavingOptions;
  #closing: PromiseWithResolvers<boolean> | undefined;
  #timer: NodeJS.Timeout | undefined;

  constructor(page: Page, options: PageLeavingOptions) {
    this.#page = page;
    this.#options = options;
    page.session.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type === 'beforeunload') this.#decide();
    });
    page.session.on('Inspector.targetCrashed', () => {
      if (this.#closing) this.#insist();
    });
    page.on('closed', () => this.#end());
  }

  /** Closes the page unless it prevents that; answers whether it has closed. */
  async close(): Promise<boolean> {
    this.#closing = Promise.withResolvers();
    const { promise } = this.#closing;
    this.#timer = setTimeout(() => this.#insist(), ANSWER_TIME_LIMIT_MS);
    this.#ask();
    return promise;
  }

  #ask(): void {
    void this.#options.messages
      .announceClosing()
      .then(() => this.#page.session.send('Page.close'))
      .catch(() => {});
  }

  #insist(): void {
    void this.#page.close().then(() => this.#end());
  }

  #end(): void {
    clearTimeout(this.#timer);
    this.#closing?.resolve(true);
  }

  /**
   * In visible windows the preload script always prevents unloading, so that the application can handle the
   * user's attempt to close the window.
   */
  #decide(): void {
    const { navigation, messages, isVisible, events } = this.#options;
    if (this.#closing && !messages.knowsOfClosing) {
      this.#answer(false);
      this.#ask();
    } else if (!isVisible || this.#closing) {
      const stays = announce(events, 'will-prevent-unload');
      this.#answer(!stays);
      if (!stays) return;
      clearTimeout(this.#timer);
      this.#closing?.resolve(false);
      this.#closing = undefined;
    } else if (navigation.isLeaving) this.#answer(true);
    else {
      this.#answer(false);
      events.emit('close-request');
    }
  }

  #answer(accept: boolean): void {
    // Another DevTools client may already have answered.
    this.#page.session.send('Page.handleJavaScriptDialog', { accept }).catch(() => {});
  }
}
