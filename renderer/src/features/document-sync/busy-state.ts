import { projectIdAtom } from '#renderer/features/project/project.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import type { DocSyncBusyState } from '#shared/ipc/namespaces/doc-sync.ts';

/** Null when it cannot be told. */
export async function getBusyState(projectId: number): Promise<DocSyncBusyState | null> {
  const result = await window.torvan.docSync.getBusyState(projectId);
  return result.ok ? result.data : null;
}

/** Whether documents of the open project are on their way to the service. */
export async function hasLocalJobs(): Promise<boolean> {
  const projectId = pageStore.get(projectIdAtom);
  return projectId !== null && Boolean((await getBusyState(projectId))?.hasLocalJobs);
}
