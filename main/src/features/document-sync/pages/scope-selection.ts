import type { FileTreeEntry } from '#shared/ipc/namespaces/doc-sync.ts';
import { docSyncLog } from '../diagnostics/bridge.ts';
import { summarizeDocSyncError } from '../diagnostics/error-summary.ts';
import { createDocSyncTraceId } from '../diagnostics/values.ts';
import { FolderScanner } from '../scan/scanner.ts';
import { toFileTreeEntry } from '../scan/tree-entry.ts';
import { validateScanEntries } from '../scan/validate.ts';

export interface ScopeSelectionOptions {
  /** Otherwise a recent scan serves. */
  forceRefresh?: boolean;
  supportedExtensions?: readonly string[];
}

/** All documents of a folder, for choosing among its folders. The user's own patterns don't narrow them. */
export async function scanScopeSelectionEntries(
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
    const scanned = await new FolderScanner().scan(
      projectPath,
      { supportedExtensions },
      { reuseSnapshot: !forceRefresh },
    );
    const entries = validateScanEntries(scanned).map(toFileTreeEntry);
    docSyncLog.info(describe('finished', { entryCount: entries.length, ...elapsed() }));
    return { entries };
  } catch (error) {
    docSyncLog.warn(describe('failed', { ...elapsed(), error: summarizeDocSyncError(error) }));
    throw error;
  }
}
