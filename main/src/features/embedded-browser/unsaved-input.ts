import { BrowserWindow, dialog, type WebContents } from 'electron';
import type { Translate } from '../../core/i18n/i18n-service.ts';

/** Asks before the user leaves a page that has unsaved input (`beforeunload`). The agent leaves without a question. */
export function askBeforeLeaving(
  guest: WebContents,
  isAgentActing: () => boolean,
  translate: Translate,
): void {
  const mayLeave = () => {
    const { hostWebContents } = guest;
    const window = hostWebContents && BrowserWindow.fromWebContents(hostWebContents);
    const { host } = new URL(guest.getURL());
    const options = {
      type: 'question',
      message: translate('content:mainContent.browser.leaving.title', { host }),
      detail: translate('content:mainContent.browser.leaving.help'),
      buttons: [
        translate('content:mainContent.browser.leaving.leave'),
        translate('content:mainContent.browser.leaving.stay'),
      ],
      cancelId: 1,
    } as const;
    // The navigation can only go on if the answer is there when the event ends.
    const answer = window
      ? dialog.showMessageBoxSync(window, { ...options, buttons: [...options.buttons] })
      : 1;
    return answer === 0;
  };
  guest.on('will-prevent-unload', (event) => {
    if (isAgentActing() || mayLeave()) event.preventDefault();
  });
}

const HAS_ENTRIES = (
  others: readonly string[],
) => `[...document.querySelectorAll('input, textarea, select, [contenteditable]')].some((field) => {
  if (${JSON.stringify(others)}.includes(field.isContentEditable ? field.textContent : field.value)) return false;
  if (field.options) return field.selectedIndex !== Math.max(0, [...field.options].findIndex((option) => option.defaultSelected));
  if (/^(checkbox|radio)$/.test(field.type)) return field.checked !== field.defaultChecked;
  return field.isContentEditable ? field.textContent.trim() !== '' : field.value !== field.defaultValue;
})`;

/** Whether somebody has entered something on the page that would be lost with it, apart from the given texts. */
export async function hasUnsavedInput(guest: WebContents, others: readonly string[] = []): Promise<boolean> {
  return !guest.isCrashed() && (await guest.executeJavaScript(HAS_ENTRIES(others))) === true;
}
