import type { Dialog } from 'electron';
import { docSyncLog } from '../../../core/diagnostics/document-sync/bridge.ts';
import { summarizeDocSyncError } from '../../../core/diagnostics/document-sync/error-summary.ts';
import type { Translate } from '../../../core/i18n/i18n-service.ts';

export interface MissingFolderOptions {
  projectId: number;
  basePath: string;
  translate: Translate;
  dialogs: Pick<Dialog, 'showMessageBox'>;
  /** Closes the message: the folder is back. */
  found: AbortSignal;
}

const SOURCE = { channel: 'document-sync', module: 'sync-flow' } as const;

/** Tells the user that the project's folder is gone. */
export async function reportMissingFolder(
  { projectId, basePath, translate, dialogs, found }: MissingFolderOptions,
  error: unknown,
): Promise<void> {
  const folder = { projectId, basePath };
  const requested = { ...folder, error: summarizeDocSyncError(error) };
  docSyncLog.warn({ ...SOURCE, event: 'folder_not_found_dialog_requested', payload: requested });
  try {
    const { response, checkboxChecked } = await dialogs.showMessageBox({
      type: 'warning',
      message: translate('errors:folderNotFoundTitle'),
      detail: `${basePath}\n\n${translate('errors:folderNotFoundDescription')}`,
      signal: found,
    });
    const payload = { ...folder, response, checkboxChecked };
    docSyncLog.info({ ...SOURCE, event: 'folder_not_found_dialog_finished', payload });
  } catch (failure) {
    const payload = { ...folder, error: summarizeDocSyncError(failure) };
    docSyncLog.warn({ ...SOURCE, event: 'folder_not_found_dialog_failed', payload });
  }
}
