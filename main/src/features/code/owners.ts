import { BrowserWindow, type IpcMainInvokeEvent } from 'electron';
import type { IpcSenders } from '#shared/ipc/types.ts';
import { createSender } from '../../core/ipc/senders.ts';
import { FollowedPages, type PageEnds } from '../../core/windows/followed-pages.ts';

/** The pages that use the coding agent, by id. */
export class Owners {
  readonly #pages: FollowedPages;

  constructor(ends: PageEnds) {
    this.#pages = new FollowedPages(ends);
  }

  callerWindowId(event: Pick<IpcMainInvokeEvent, 'sender'> | undefined): number {
    if (!event) throw new Error('호출한 창을 알 수 없습니다.');
    return this.#pages.follow(event.sender);
  }

  /** Undefined if the page has been closed. */
  codeSender(owner: number): IpcSenders['code'] | undefined {
    const page = this.#pages.get(owner);
    const window = page ? BrowserWindow.fromWebContents(page) : null;
    return window ? createSender(window).code : undefined;
  }
}
