import type { BrowserWindow, WebContents } from 'electron';
import { messageOf } from '#shared/errors/describe-error.ts';
import { type IpcContract, ipcChannel } from '#shared/ipc/contract.ts';
import { ipcContractRegistry } from '#shared/ipc/registry.ts';
import type { IpcSenders } from '#shared/ipc/types.ts';
import { areaLog } from '#shared/log/area-log.ts';
import { untilTaken } from './page-stream.ts';

const log = areaLog('PROJECT');

/** Events of namespaces that the window does not receive are dropped. */
export function createSender(
  window: BrowserWindow,
  receives: (namespace: string) => boolean = () => true,
): IpcSenders {
  const contracts: readonly IpcContract[] = Object.values(ipcContractRegistry);
  const namespaces = contracts
    .filter(({ events }) => events.length > 0)
    .map(({ name, members, events }) => [
      name,
      Object.fromEntries(
        events.map((event) => {
          const send = receives(name) ? sendTo(window, ipcChannel(name, event)) : () => {};
          return [event, members[event]?.kind === 'stream' ? sendPieceTo(window, send) : send];
        }),
      ),
    ]);
  return Object.fromEntries(namespaces);
}

type Send = (...args: unknown[]) => void;

/** Sends one message of a stream; resolves once the page has processed it. */
function sendPieceTo(window: BrowserWindow, send: Send): (...args: unknown[]) => Promise<void> {
  return async (...args) => {
    if (isGone(window)) return;
    await untilTaken(window.webContents, (pieceId) => send(pieceId, ...args));
  };
}

function isGone(window: BrowserWindow): boolean {
  return window.isDestroyed() || window.webContents.isDestroyed();
}

function sendTo(window: BrowserWindow, channel: string): Send {
  const attempt = (send: () => void) => {
    if (isGone(window)) {
      log.warn('~ IPC send skipped (destroyed):', channel);
      return;
    }
    try {
      send();
    } catch (error) {
      log.error('~ IPC send error:', messageOf(error));
    }
  };
  return (...args) =>
    attempt(() => {
      const page = window.webContents;
      const send = () => page.send(channel, ...args);
      if (page.isLoadingMainFrame()) onceLoaded(page, () => attempt(send));
      else send();
    });
}

const waiting = new WeakMap<WebContents, (() => void)[]>();

/** Messages to a page that is still loading would be lost. */
function onceLoaded(page: WebContents, send: () => void): void {
  const others = waiting.get(page);
  if (others) {
    others.push(send);
    return;
  }
  const all = [send];
  waiting.set(page, all);
  // `isLoadingMainFrame()` stays true until this event.
  page.once('did-stop-loading', () => {
    waiting.delete(page);
    for (const each of all) each();
  });
}
