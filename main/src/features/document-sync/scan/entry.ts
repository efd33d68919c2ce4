/** Why a file or folder takes no part in the sync. */
export interface ScanEntryError {
  /** A key of the file-status texts. */
  readonly code: string;
  readonly sizeBytes?: number;
  readonly maxSizeBytes?: number;
  /** The operating system's own code. */
  readonly systemCode?: string;
}

/** What a scan found at a path: a file, or what keeps it from being one that can be synced. */
export interface FolderScanEntry {
  /** Relative to the project folder, with the platform's separator. */
  readonly path: string;
  readonly size: number;
  /** With its fraction: a file whose time differs at all has changed. */
  readonly mtimeMs: number;
  readonly kind?: 'directory';
  readonly error?: ScanEntryError;
  /** Known from an earlier scan; its folder could not be read this time. */
  readonly deferred?: true;
  readonly deferredError?: ScanEntryError;
}
