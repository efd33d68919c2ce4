import type { FileTreeEntry } from '#shared/ipc/namespaces/doc-sync.ts';
import { docSyncLog } from '../log/doc-sync-log.ts';
import { createDocSyncTraceId } from '../log/values.ts';
import type { DocumentFolders } from '../scanning/contract.ts';
import { toFileTreeEntry } from './tree-entry.ts';

export interface ScopeSelectionOptions {
  /** Without it the result of a recent scan may be reused. */
  forceRefresh?: boolean;
  supportedExtensions?: readonly string[];
}

/** All documents of a folder, for choosing among its folders. The user's own patterns don't narrow them. */
export async function scanScopeSelectionEntries(
  documentFolders: Pick<DocumentFolders, 'list'>,
  projectPath: string,
  { forceRefresh = false, supportedExtensions }: ScopeSelectionOptions = {},
): Promise<{ entries: FileTreeEntry[] }> {
  const operationId = createDocSyncTraceId('scope_selection_load');
  const log = docSyncLog('scan', 'scope-selection', { operationId });
  const load = async () => {
    const reuse = { reuseSnapshot: !forceRefresh };
    const scanned = await documentFolders.list(projectPath, { supportedExtensions }, reuse);
    return scanned.map((entry) => ({ ...toFileTreeEntry(entry), modifiedAt: entry.mtimeMs }));
  };
  const entries = await log.step('scope_selection_load', load, {
    payload: { projectPath, forceRefresh },
    outcome: ({ length }) => ({ entryCount: length }),
    failureLevel: 'warn',
  });
  return { entries };
}
