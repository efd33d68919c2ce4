export interface DocSyncBusyState {
  isScanning: boolean;
  hasLocalJobs: boolean;
}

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

export interface WindowMethods {
  forceClose(): void;
  forceQuitAll(): void;
  cancelClose(): void;
  completeClosePreparation(requestId: string, ok: boolean): void;
}

export interface WindowEvents {
  requestClosePreparation: [request: ClosePreparationRequest];
  requestCloseConfirmation: [request: CloseConfirmationRequest];
}
