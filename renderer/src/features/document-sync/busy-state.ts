import type { DocSyncBusyState } from '#shared/ipc/namespaces/doc-sync.ts';

/** Null when it cannot be told. */
export async function getBusyState(projectId: number): Promise<DocSyncBusyState | null> {
  const result = await window.torvan.docSync.getBusyState(projectId);
  return result.ok ? result.data : null;
}
