import { defineIpcContract, ipcEvent, ipcMethod } from '../contract.ts';

export interface UpdateCheckResult {
  updateAvailable: boolean;
  /** Empty if the feed names none. */
  latestVersion: string;
  currentVersion: string;
  error?: string;
}

export type UpdateState =
  { state: 'downloading'; percent?: number } | { state: 'installing' } | { state: 'error'; error?: string };

export interface ShowUpdateOptions {
  ignoreVersionCheck?: boolean;
  preventProcessExit?: boolean;
}

export const updater = defineIpcContract('updater', {
  checkForUpdates: ipcMethod<() => UpdateCheckResult>(),
  skipUpdate: ipcMethod<(version: string) => void>(),
  downloadAndInstall: ipcMethod<() => void>(),
  checkAndShowUpdateIfNeeded: ipcMethod<(options?: ShowUpdateOptions) => void>(),

  updateState: ipcEvent<[state: UpdateState]>(),
});
