import { BrowserWindow, type Dialog, dialog, type WebContents } from 'electron';
import { AppError } from '#shared/errors/app-error.ts';
import type { I18nService } from '../../core/i18n/i18n-service.ts';
import { normalizeFolderPath } from '../../core/paths/normalize-folder-path.ts';
import type { ChosenFolders } from './chosen-folders.ts';
import { assertFolder } from './git/assert-folder.ts';

const [CANCEL, ALLOW] = [0, 1];

interface FolderConsentOptions {
  chosenFolders: ChosenFolders;
  translate: I18nService['translate'];
  dialogs?: Pick<Dialog, 'showMessageBox'>;
}

/**
 * Makes sure that programs run only in folders that the user has chosen in a system dialog, which no page can answer.
 */
export class FolderConsent {
  readonly #options: FolderConsentOptions;
  readonly #questions = new Map<string, Promise<boolean>>();

  constructor(options: FolderConsentOptions) {
    this.#options = options;
  }

  /** Returns the folder, or throws if the user has not chosen it. */
  check(folder: string): string {
    if (this.#options.chosenFolders.has(folder)) return folder;
    const code = ['Code', 'FolderNotChosen'];
    throw new AppError({ code, message: 'Nobody has chosen the folder', folder });
  }

  /**
   * Like `check`, but asks the user if the folder has not been chosen yet, as for a new folder or one from the menu.
   */
  async request(folder: string, page: WebContents): Promise<string> {
    const { chosenFolders } = this.#options;
    if (chosenFolders.has(folder) || folder !== normalizeFolderPath(folder)) return this.check(folder);
    await assertFolder(folder);
    const question =
      this.#questions.get(folder) ?? this.#ask(folder, page).finally(() => this.#questions.delete(folder));
    this.#questions.set(folder, question);
    if (await question) chosenFolders.add(folder);
    return this.check(folder);
  }

  async #ask(folder: string, page: WebContents): Promise<boolean> {
    const { translate, dialogs = dialog } = this.#options;
    const window = BrowserWindow.fromWebContents(page);
    if (!window) return false;
    const { response } = await dialogs.showMessageBox(window, {
      type: 'question',
      message: translate('code:folder.consentTitle'),
      detail: `${folder}\n\n${translate('code:folder.consentHelp')}`,
      buttons: [translate('common:closeConfirm.cancel'), translate('code:folder.consentAllow')],
      // "Cancel" is the default, so that a key typed for the page doesn't allow the folder.
      defaultId: CANCEL,
      cancelId: CANCEL,
      noLink: true,
    });
    return response === ALLOW;
  }
}
