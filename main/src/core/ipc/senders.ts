import type { BrowserWindow, WebContents } from 'electron';
import { messageOf } from '#shared/errors/describe-error.ts';
import { type IpcContract, ipcChannel } from '#shared/ipc/contract.ts';
import { ipcContractRegistry } from '#shared/ipc/registry.ts';
import type { IpcSenders } from '#shared/ipc/types.ts';

export function createSender(window: BrowserWindow): IpcSenders {
  const contracts: readonly IpcContract[] = Object.values(ipcContractRegistry);
  const namespaces = contracts
    .filter(({ events }) => events.length > 0)
    .map(({ name, events }) => [
      name,
      Object.fromEntries(events.map((event) => [event, sendTo(window, ipcChannel(name, event))])),
    ]);
  return Object.fromEntries(namespaces);
}

function sendTo(window: BrowserWindow, channel: string): (...args: unknown[]) => void {
  const attempt = (send: () => void) => {
    if (window.isDestroyed() || window.webContents.isDestroyed()) {
      console.warn('[PROJECT] ~ IPC send skipped (destroyed):', channel);
      return;
    }
    try {
      send();
    } catch (error) {
      console.error('[PROJECT] ~ IPC send error:', messageOf(error));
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

/** A page that is still on its way would never hear of it. */
function onceLoaded(page: WebContents, send: () => void): void {
  const others = waiting.get(page);
  if (others) {
    others.push(send);
    return;
  }
  const all = [send];
  waiting.set(page, all);
  // It counts as loading until this very event.
  page.once('did-stop-loading', () => {
    waiting.delete(page);
    for (const each of all) each();
  });
}
