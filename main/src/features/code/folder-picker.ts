import type { WebContents } from 'electron';
import type { I18nService } from '../../core/i18n/i18n-service.ts';
import type { FolderSelectDialog } from '../../core/shell/folder-select-dialog.ts';
import type { ChosenFolders } from './chosen-folders.ts';

interface FolderPickerOptions {
  folderSelectDialog: Pick<FolderSelectDialog, 'show'>;
  chosenFolders: Pick<ChosenFolders, 'add'>;
  translate: I18nService['translate'];
}

/** Lets users choose a folder for the coding agent. Its dialog says what the folder is for. */
export class FolderPicker {
  readonly #options: FolderPickerOptions;
  readonly #pages = new WeakSet<WebContents>();

  constructor(options: FolderPickerOptions) {
    this.#options = options;
  }

  /** Whether the page shows the coding agent, so that a folder from the menu is for the agent. */
  isFor(page: WebContents): boolean {
    return this.#pages.has(page);
  }

  setFor(page: WebContents, isOnView: boolean): void {
    if (isOnView) this.#pages.add(page);
    else this.#pages.delete(page);
  }

  async pick(): Promise<string | null> {
    const { folderSelectDialog, chosenFolders, translate } = this.#options;
    const folder = await folderSelectDialog.show({
      title: translate('code:folder.pickTitle'),
      buttonLabel: translate('code:folder.pickButton'),
    });
    if (folder !== null) chosenFolders.add(folder);
    return folder;
  }
}
