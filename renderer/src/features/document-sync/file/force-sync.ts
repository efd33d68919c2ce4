import { hashClearRequestAtom, isLocalSyncingAtom } from '#renderer/features/project/documents.ts';
import { pageStore } from '#renderer/shared/page-store.ts';

/** Synchronises a file again, even if it is unchanged. */
export function forceSync(projectId: number, filePath: string): void {
  pageStore.set(hashClearRequestAtom, filePath);
  pageStore.set(isLocalSyncingAtom, true);
  void window.torvan.docSync.forceRefreshFile(projectId, filePath);
}
