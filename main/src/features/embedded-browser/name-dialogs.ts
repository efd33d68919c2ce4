import type { EventEmitter } from 'node:events';
import type { WebContents } from 'electron';
import type { Translate } from '../../core/i18n/i18n-service.ts';

interface PageDialog {
  frame: { url: string };
  messageText: string;
}

/**
 * Puts the host before the text of a page's dialogs (`alert` and `confirm`), which could otherwise pass for dialogs of this
 * application. Electron has only an internal event for them: if it changes, the host is missing, and nothing else.
 */
export function nameDialogs(guest: WebContents, translate: Translate): void {
  (guest as EventEmitter).prependListener('-run-dialog', (dialog: PageDialog) => {
    const host = URL.parse(dialog.frame?.url)?.host ?? '';
    dialog.messageText = `${translate('content:mainContent.browser.says', { host })}\n\n${dialog.messageText}`;
  });
}
