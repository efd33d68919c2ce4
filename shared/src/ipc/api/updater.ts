export interface UpdateCheckResult {
  updateAvailable: boolean;
  /** Empty when the feed names none. */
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

export interface UpdaterMethods {
  checkForUpdates(): UpdateCheckResult;
  skipUpdate(version: string): void;
  downloadAndInstall(): void;
  checkAndShowUpdateIfNeeded(options?: ShowUpdateOptions): void;
}

export interface UpdaterEvents {
  updateState: [state: UpdateState];
}
