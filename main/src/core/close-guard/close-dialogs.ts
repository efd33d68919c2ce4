import { type BrowserWindow, type Dialog, dialog, type MessageBoxOptions } from 'electron';
import type { Translate } from '../i18n/i18n-service.ts';
import { focusWindow } from '../windows/focus-window.ts';
import type { Work } from './work-under-way.ts';

interface CloseDialogsOptions {
  translate: Translate;
  dialogs?: Pick<Dialog, 'showMessageBox'>;
}

/** Message boxes for what the page of a window can't ask itself. */
export class CloseDialogs {
  readonly #translate: Translate;
  readonly #dialogs: Pick<Dialog, 'showMessageBox'>;

  constructor({ translate, dialogs = dialog }: CloseDialogsOptions) {
    this.#translate = translate;
    this.#dialogs = dialogs;
  }

  async askAboutUnsavedCanvas(window: BrowserWindow): Promise<'retry' | 'close' | 'cancel'> {
    const text = this.#translate('common:canvas.closeUnsaved');
    const buttons = [
      this.#translate('common:canvas.closeRetry'),
      this.#translate('common:canvas.closeDiscard'),
      this.#translate('common:cancel'),
    ];
    const button = await this.#ask(window, { title: text, message: text, buttons });
    return (['retry', 'close'] as const)[button] ?? 'cancel';
  }

  async askAboutInterruption(window: BrowserWindow, { isAgentWorking }: Work): Promise<boolean> {
    const title = this.#translate(
      isAgentWorking ? 'common:closeConfirm.agentTitle' : 'common:closeConfirm.title',
    );
    const button = await this.#ask(window, {
      title,
      message: title,
      detail: this.#translate(
        isAgentWorking ? 'common:closeConfirm.agentDescription' : 'common:closeConfirm.description',
      ),
      buttons: [
        this.#translate('common:closeConfirm.confirm'),
        this.#translate('common:closeConfirm.cancel'),
      ],
    });
    return button === 0;
  }

  /** Answers the index of the button. The first is the default, the last one cancels. */
  async #ask(window: BrowserWindow, question: MessageBoxOptions & { buttons: string[] }): Promise<number> {
    focusWindow(window);
    const { response } = await this.#dialogs.showMessageBox(window, {
      type: 'warning',
      defaultId: 0,
      cancelId: question.buttons.length - 1,
      noLink: true,
      ...question,
    });
    return response;
  }
}
