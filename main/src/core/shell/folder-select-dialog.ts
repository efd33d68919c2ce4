import { dialog } from 'electron';
import { logFolderAccessFailed, logFolderRootAccess } from '../diagnostics/folder-access.ts';
import { diagnosticsLogger } from '../diagnostics/logger.ts';
import type { Translate } from '../i18n/i18n-service.ts';
import { normalizeFolderPath } from '../paths/normalize-folder-path.ts';
import { userFiles } from '../user-files/user-files.ts';

export interface FolderValidation {
  valid: boolean;
  message: string;
  detail?: string;
}

const event = { channel: 'folder-open', module: 'folder-select-dialog' } as const;

/** The system's folder picker. The main process does nothing else while it or its warning is open. */
export class FolderSelectDialog {
  readonly #translate: Translate;

  constructor(translate: Translate) {
    this.#translate = translate;
  }

  /** A folder that can be read, or null. */
  async show(texts: { title?: string; buttonLabel?: string } = {}): Promise<string | null> {
    const title = texts.title ?? this.#translate('menu:selectFolderForCurrentWindow');
    const buttonLabel = texts.buttonLabel ?? this.#translate('menu:open');
    diagnosticsLogger.info({
      ...event,
      event: 'folder_select_dialog_opened',
      payload: { titleKeyResolved: title !== '', buttonLabelKeyResolved: buttonLabel !== '' },
    });
    // macOS shows the message where other systems show the title.
    const [folderPath] =
      dialog.showOpenDialogSync({ title, message: title, buttonLabel, properties: ['openDirectory'] }) ?? [];
    if (folderPath === undefined) {
      diagnosticsLogger.info({ ...event, event: 'folder_select_dialog_canceled' });
      return null;
    }
    diagnosticsLogger.info({ ...event, event: 'folder_select_dialog_selected', payload: { folderPath } });
    void logFolderRootAccess({ folderPath, source: 'folder_select_dialog' });
    return (await this.#accept(folderPath)) ? normalizeFolderPath(folderPath) : null;
  }

  async validateFolder(folderPath: string): Promise<FolderValidation> {
    try {
      await userFiles.checkListable(folderPath);
      return { valid: true, message: '' };
    } catch (error) {
      const { code } = error as NodeJS.ErrnoException;
      if (code !== undefined) logFolderAccessFailed(folderPath, code);
      return { valid: false, ...this.#explain(code) };
    }
  }

  async #accept(folderPath: string): Promise<boolean> {
    const { valid, message, detail } = await this.validateFolder(folderPath);
    if (valid) {
      diagnosticsLogger.info({
        ...event,
        event: 'folder_select_validation_finished',
        payload: { folderPath },
      });
      return true;
    }
    diagnosticsLogger.warn({
      ...event,
      event: 'folder_select_validation_failed',
      fingerprint: 'folder_open.select_dialog.validation_failed',
      payload: { folderPath, message, detail: detail ?? null },
    });
    dialog.showMessageBoxSync({ type: 'warning', message, detail, buttons: [this.#translate('common:ok')] });
    return false;
  }

  #explain(code: string | undefined): Omit<FolderValidation, 'valid'> {
    const translate = this.#translate;
    switch (code) {
      case 'EACCES':
      case 'EPERM':
        return {
          message: translate('errors:folderPermissionDenied'),
          detail: translate('errors:folderPermissionDeniedDescription'),
        };
      case 'ENOENT':
        return { message: translate('errors:folderDoesNotExist') };
      case 'ETIMEDOUT':
        return {
          message: translate('errors:folderSilentTitle'),
          detail: translate('errors:folderSilentDescription'),
        };
      default:
        return { message: translate('errors:folderAccessError') };
    }
  }
}
