import { BrowserWindow } from 'electron';
import { bindIpcHandlers, type IpcHandlerSet } from '#shared/ipc/contract.ts';
import { ipcContractRegistry } from '#shared/ipc/registry.ts';
import type { MainIpcHandlers } from '../ipc/handler-registry.ts';
import type { CloseGuard } from './close-guard.ts';

/** The answers of pages to the questions of the close guard. */
export function createWindowHandlers(closeGuard: CloseGuard): IpcHandlerSet {
  const handlers: MainIpcHandlers<'window'> = {
    forceClose({ sender }) {
      closeGuard.resetPendingConfirmation();
      const window = BrowserWindow.fromWebContents(sender);
      if (window) closeGuard.forceClose(window);
    },
    forceQuitAll: () => closeGuard.quitAll(),
    cancelClose: () => closeGuard.resetPendingConfirmation(),
    completeClosePreparation: (requestId, ok, { sender }) =>
      closeGuard.completeClosePreparation(requestId, ok, sender.id),
  };
  return bindIpcHandlers(ipcContractRegistry.window, handlers);
}
