export interface LatestVersion {
  version: string;
  /** Whether this machine may have it: a release reaches some machines later than others, or never. */
  isReleased: boolean;
}

/** Where new versions come from, and how they replace the running one. */
export interface UpdateSource {
  /** Null when none is named. */
  findLatestVersion(): Promise<LatestVersion | null>;
  /** Fetches and verifies the version that was found last; answers the files. */
  download(onProgress: (percent: number) => void, signal: AbortSignal): Promise<string[]>;
  /** Ends the application and starts the new version; settles only when that can't begin. */
  install(): Promise<never>;
}
