/** What the rest of document sync sees of scanning. It gets the services themselves when the application starts. */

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
  /** When the system last noted a change of the file; 0 or nothing where that is not known. */
  readonly ctimeMs?: number;
  readonly kind?: 'directory';
  readonly error?: ScanEntryError;
  /** Known from an earlier scan; its folder could not be read this time. */
  readonly deferred?: true;
  readonly deferredError?: ScanEntryError;
}

export interface FolderScanOptions {
  /** Globs relative to the folder. Without any, every file is wanted. */
  include?: readonly string[];
  exclude?: readonly string[];
  supportedExtensions?: readonly string[];
  /** Relative to the folder; none stand for all of it. */
  scopeFolders?: readonly string[];
}

/** The hash of a file as the scan found it. */
export interface HashRecord {
  /** Relative to the project folder. */
  path: string;
  hash: string;
  size: number;
  mtimeMs: number;
  /** Null in records of earlier versions. */
  ctimeMs?: number | null;
}

export type SnapshotDiffCounts = Record<'added' | 'modified' | 'removed', number>;

/** What lies in a folder, and how that differs from the last look that was kept. */
export interface FolderLook {
  /** Nothing has changed since the last kept look with the same options; the other fields repeat that look. */
  readonly isUnchanged: boolean;
  /** The files, those of unreadable folders as they were last seen. */
  readonly entries: readonly FolderScanEntry[];
  /** The same, followed by what could not be read. */
  readonly treeEntries: readonly FolderScanEntry[];
  /** Files that can't become documents, by paths relative to the folder. */
  readonly unsupportedPaths: readonly string[];
  /** Folders and files that could not be read, relative to the folder; "" for all of it. */
  readonly unreadablePaths: readonly string[];
  /** Nothing could be read, and nothing is known from before. */
  readonly reconcileBlocked: boolean;
  /** Of the files that were not seen this time, by path. */
  readonly retainedHashes: Readonly<Record<string, string>>;
  /** Null without an earlier look. */
  readonly diff: SnapshotDiffCounts | null;
  /** Paths of the files that are new, changed or readable again. */
  readonly changed: ReadonlySet<string>;
  readonly removed: ReadonlySet<string>;
  /** The hashes of contents that no file has any more, as far as that is certain before all new files are read. */
  readonly goneHashes: readonly string[];
  /** What the scan itself found, errors included. */
  readonly scannedCount: number;
  readonly validFileCount: number;
  /** Files that can't be synced, and what could not be read. */
  readonly invalidFileCount: number;
  /** Whether it is stored for the next start once it is kept. */
  readonly isWorthSaving: boolean;
  /** To be called once the changes have been handled: the next look is compared with this one. */
  keep(): Promise<void>;
}

/** The hashes of a project's files; only those that changed are read. */
export interface FileHashes {
  calculate(basePath: string, entry: FolderScanEntry, signal?: AbortSignal): Promise<HashRecord>;
  /** Reads the file even if its hash is known. */
  calculateForced(basePath: string, entry: FolderScanEntry, signal?: AbortSignal): Promise<HashRecord>;
}

/** A folder that is followed: what lies in it, what has changed, which content its files have. */
export interface DocumentFolder {
  readonly hashes: FileHashes;
  look(options: FolderScanOptions): Promise<FolderLook>;
  /** The files that had one of these contents when they were last read, in the order of the hashes. */
  findPaths(hashes: readonly string[]): Promise<string[]>;
  /** Stores what it still has to store. */
  close(): Promise<void>;
}

export interface FolderPlace {
  projectId: number;
  folderPath: string;
  /** Where what is known of the folder outlives the application. */
  databasePath: string;
}

export interface DocumentFolders {
  open(place: FolderPlace): DocumentFolder;
  /** The documents of a folder that need not be followed; only if asked for, those of a recent scan. */
  list(
    folderPath: string,
    options?: FolderScanOptions,
    reuse?: { reuseSnapshot?: boolean },
  ): Promise<FolderScanEntry[]>;
  /** How many documents of the folder could be synced. */
  countSupportedFiles(folderPath: string, options?: FolderScanOptions): Promise<number>;
  /** Whether a rule for the files of a folder can be understood. */
  validateGlobPattern(pattern: string): boolean;
}
