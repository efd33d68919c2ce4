import { isHeadless } from '../../browser/running-browser.ts';
import { readiness, requireReady } from '../../environment/readiness.ts';
import { askInWindow, askInWindowSync } from './ask-in-window.ts';
import { askOnConsole } from './ask-on-console.ts';
import { createDialog } from './create-dialog.ts';
import type { DialogQuestion } from './dialog-question.ts';

export const dialog = createDialog(
  (question) => (hasWindow(question) ? askInWindowSync(question) : askOnConsole(question)),
  async (question, signal) => (hasWindow(question) ? askInWindow(question, signal) : askOnConsole(question)),
);

/** Errors may occur before the application is ready. On Linux Electron then shows no window. */
function hasWindow({ kind }: DialogQuestion): boolean {
  if (kind === 'error') return readiness.isReady && !isHeadless();
  requireReady('dialog module can only be used after app is ready');
  return !isHeadless();
}
