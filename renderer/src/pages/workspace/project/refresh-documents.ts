import { hashClearRequestAtom, isLocalSyncingAtom } from '#renderer/features/project/documents.ts';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { rendererLogger } from '#renderer/shared/diagnostics/renderer-logger.ts';
import { pageStore } from '#renderer/shared/page-store.ts';

/** Has the folder looked through at once. */
export function refreshDocuments(projectId = idOfIdleProject()): void {
  if (projectId === null) return;
  const request = { source: 'manual_button', mode: 'changed_only' } as const;
  rendererLogger.info({
    channel: 'document-sync',
    module: 'document-sync.renderer-map',
    event: 'document_refresh_requested',
    payload: { projectId, ...request, method: 'refresh' },
  });
  void window.torvan.docSync.refresh(projectId, request);
}

/** Has every file read and sent anew, as if nothing were known of it. */
export function forceRefreshDocuments(): void {
  const projectId = idOfIdleProject();
  if (projectId === null) return;
  pageStore.set(hashClearRequestAtom, 'all');
  pageStore.set(isLocalSyncingAtom, true);
  void window.torvan.docSync.forceRefresh(projectId);
}

function idOfIdleProject(): number | null {
  return pageStore.get(isLocalSyncingAtom) ? null : pageStore.get(projectIdAtom);
}
