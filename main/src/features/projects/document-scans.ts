import type { FileTreeEntry } from '#shared/ipc/namespaces/doc-sync.ts';

/** The functions of document sync that projects need. */
export interface DocumentScans {
  /** Number of documents in the folder that match these patterns. */
  countSupportedFiles(folderPath: string, patterns: ScanPatterns): Promise<number>;
  /** All documents in the folder. Uses a recent scan unless `forceRefresh` is set. */
  scanScopeSelectionEntries(
    projectPath: string,
    options: { forceRefresh: boolean },
  ): Promise<{ entries: FileTreeEntry[] }>;
  /** The resolver answers the folders that a project is limited to, or null. */
  setResolver(resolver: (projectId: number) => string[] | null): void;
}

interface ScanPatterns {
  include: string[];
  exclude: string[];
}
