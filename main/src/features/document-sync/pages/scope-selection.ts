import type { FileTreeEntry } from '#shared/ipc/namespaces/doc-sync.ts';
import { docSyncLog } from '../../../core/diagnostics/document-sync/bridge.ts';
import { summarizeDocSyncError } from '../../../core/diagnostics/document-sync/error-summary.ts';
import { createDocSyncTraceId } from '../../../core/diagnostics/document-sync/values.ts';
import type { DocumentFolders } from '../../scanning/contract.ts';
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
  const startedAt = performance.now();
  const describe = (event: string, details: object) => ({
    channel: 'scan' as const,
    module: 'scope-selection',
    event: `scope_selection_load_${event}`,
    operationId,
    payload: { projectPath, ...details },
  });
  const elapsed = () => ({ durationMs: Math.round(performance.now() - startedAt) });
  docSyncLog.info(describe('started', { forceRefresh }));
  try {
    const scanned = await documentFolders.list(
      projectPath,
      { supportedExtensions },
      { reuseSnapshot: !forceRefresh },
    );
    const entries = scanned.map(toFileTreeEntry);
    docSyncLog.info(describe('finished', { entryCount: entries.length, ...elapsed() }));
    return { entries };
  } catch (error) {
    docSyncLog.warn(describe('failed', { ...elapsed(), error: summarizeDocSyncError(error) }));
    throw error;
  }
}
