import type { FileTreeEntry } from '#shared/ipc/namespaces/doc-sync.ts';

/** What document sync does for projects. */
export interface DocumentScans {
  /** How many documents of the folder would be synchronised under these patterns. */
  countSupportedFiles(folderPath: string, patterns: ScanPatterns): Promise<number>;
  /** All that lies in the folder; a recent scan is used again unless told otherwise. */
  scanScopeSelectionEntries(
    projectPath: string,
    options: { forceRefresh: boolean },
  ): Promise<{ entries: FileTreeEntry[] }>;
  /** The resolver names the folders to which a project is limited, or gives null. */
  setResolver(resolver: (projectId: number) => string[] | null): void;
}

interface ScanPatterns {
  include: string[];
  exclude: string[];
}
