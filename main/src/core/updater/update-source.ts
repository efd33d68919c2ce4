export interface LatestVersion {
  version: string;
  /** False while a staged rollout does not include this machine. */
  isReleased: boolean;
}

/** Finds, downloads and installs new versions. */
export interface UpdateSource {
  /** Null if the feed names none. */
  findLatestVersion(): Promise<LatestVersion | null>;
  /** Downloads and verifies the version found last; answers the paths of the files. */
  download(onProgress: (percent: number) => void, signal: AbortSignal): Promise<string[]>;
  /** Quits and starts the new version; rejects if the installation can't start. */
  install(): Promise<never>;
}
