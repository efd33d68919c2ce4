import { BrowserWindow, type IpcMainInvokeEvent, type WebContents } from 'electron';
import type { IpcSenders } from '#shared/ipc/types.ts';
import { createSender } from '../../core/ipc/senders.ts';

/** The pages that work with the agent. Each keeps its id when it is loaded again. */
export class Owners {
  readonly #pages = new Map<number, WebContents>();
  readonly #onGone: (owner: number) => void;

  constructor(onGone: (owner: number) => void) {
    this.#onGone = onGone;
  }

  callerWindowId(event: Pick<IpcMainInvokeEvent, 'sender'> | undefined): number {
    if (!event) throw new Error('호출한 창을 알 수 없습니다.');
    const { sender } = event;
    const { id } = sender;
    if (!this.#pages.has(id)) {
      this.#pages.set(id, sender);
      sender.once('destroyed', () => {
        this.#pages.delete(id);
        this.#onGone(id);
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
