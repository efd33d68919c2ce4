import { defineIpcContract, ipcEvent, ipcMethod } from '../contract.ts';
import type { DocSyncBusyState } from './doc-sync.ts';

/** "app": the application quits; "window": a single window closes. */
export type CloseType = 'app' | 'window';

export interface ClosePreparationRequest {
  requestId: string;
  type: CloseType;
}

export interface CloseConfirmationRequest {
  type: CloseType;
  busyState: DocSyncBusyState;
  /** A turn of the coding agent runs. */
  isAgentWorking: boolean;
}

export const window = defineIpcContract('window', {
  forceClose: ipcMethod<() => void>(),
  forceQuitAll: ipcMethod<() => void>(),
  cancelClose: ipcMethod<() => void>(),
  completeClosePreparation: ipcMethod<(requestId: string, ok: boolean) => void>(),
  /** Has all windows save; false if the user cancels. */
  prepareQuit: ipcMethod<() => boolean>(),

  requestClosePreparation: ipcEvent<[request: ClosePreparationRequest]>(),
  requestCloseConfirmation: ipcEvent<[request: CloseConfirmationRequest]>(),
  /** The work has finished, so the question is obsolete. */
  withdrawCloseConfirmation: ipcEvent<[]>(),
});
