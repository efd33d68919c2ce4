import { BrowserWindow, type IpcMainInvokeEvent, type WebContents } from 'electron';
import type { IpcSenders } from '#shared/ipc/types.ts';
import { createSender } from '../../core/ipc/senders.ts';

interface OwnersOptions {
  /** The page is loaded anew, and keeps its id. */
  onReload(owner: number): void;
  onGone(owner: number): void;
}

/** The pages that work with the agent. */
export class Owners {
  readonly #pages = new Map<number, WebContents>();
  readonly #options: OwnersOptions;

  constructor(options: OwnersOptions) {
    this.#options = options;
  }

  callerWindowId(event: Pick<IpcMainInvokeEvent, 'sender'> | undefined): number {
    if (!event) throw new Error('호출한 창을 알 수 없습니다.');
    const { sender } = event;
    const { id } = sender;
    if (!this.#pages.has(id)) {
      this.#pages.set(id, sender);
      // Earlier events also come for links that are refused, after which the page stays.
      sender.on('did-navigate', () => this.#options.onReload(id));
      sender.once('destroyed', () => {
        this.#pages.delete(id);
        this.#options.onGone(id);
      });
    }
    return id;
  }

  /** Undefined once the page has gone. */
  codeSender(owner: number): IpcSenders['code'] | undefined {
    const page = this.#pages.get(owner);
    const window = page && !page.isDestroyed() ? BrowserWindow.fromWebContents(page) : null;
    return window ? createSender(window).code : undefined;
  }
}
