import { defineIpcContract, ipcEvent, ipcMethod } from '../contract.ts';
import type { DocSyncBusyState } from './doc-sync.ts';

/** "app": the whole application quits; "window": one window closes. */
export type CloseType = 'app' | 'window';

export interface ClosePreparationRequest {
  requestId: string;
  type: CloseType;
}

export interface CloseConfirmationRequest {
  type: CloseType;
  busyState: DocSyncBusyState;
}

export const window = defineIpcContract('window', {
  forceClose: ipcMethod<() => void>(),
  forceQuitAll: ipcMethod<() => void>(),
  cancelClose: ipcMethod<() => void>(),
  completeClosePreparation: ipcMethod<(requestId: string, ok: boolean) => void>(),
  /** Has every window save what it holds; false when its user would rather stay. */
  prepareQuit: ipcMethod<() => boolean>(),

  requestClosePreparation: ipcEvent<[request: ClosePreparationRequest]>(),
  requestCloseConfirmation: ipcEvent<[request: CloseConfirmationRequest]>(),
  /** Nothing is left that closing could interrupt. */
  withdrawCloseConfirmation: ipcEvent<[]>(),
});
