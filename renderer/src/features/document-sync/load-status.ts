/*
 * Stores the load status of the file tree and logs a change of it along with its reason.
 */
import { fileTreeAtom, fileTreeLoadStatusAtom } from '#renderer/features/project/documents.ts';
import { projectPathAtom } from '#renderer/features/project/project.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { logSync } from './sync-log.ts';

interface LoadStatusChange {
  reason:
    | 'scope_project_missing'
    | 'scope_changed_wait_file_tree'
    | 'scope_paused'
    | 'file_tree_update_applied'
    | 'workspace_reset'
    | 'project_id_refresh_started';
  /** Whether the main process will send a tree. */
  expectedFileTree: boolean;
}

export function setFileTreeLoadStatus(
  nextStatus: 'idle' | 'loading' | 'ready',
  { reason, expectedFileTree }: LoadStatusChange,
): void {
  // Must be read before the set below, or the two values would be equal and no change would be
  // logged.
  const previousStatus = pageStore.get(fileTreeLoadStatusAtom);
  pageStore.set(fileTreeLoadStatusAtom, nextStatus);
  // Setting 'loading' while it is already 'loading' leaves no log entry, even if the reason
  // differs.
  if (previousStatus === nextStatus) return;
  logSync('renderer-sync', 'file_tree_load_status_changed', {
    previousStatus,
    nextStatus,
    reason,
    projectPath: pageStore.get(projectPathAtom),
    hasFileTree: pageStore.get(fileTreeAtom) !== null,
    expectedFileTree,
  });
}
