import { app, dialog } from 'electron';
import { messageOf } from '#shared/errors/describe-error.ts';
import { normalizeLanguage } from '#shared/i18n/language.ts';
import { englishResources, koreanResources } from '#shared/i18n/resources.ts';
import type { ErrorReporter } from '../features/diagnostics/console/error-reporter.ts';

/**
 * Tells the user why no window opens, and ends. The system's language counts: the settings may be what
 * could not be read.
 */
export async function endFailedStart(error: unknown, errorReporter: ErrorReporter): Promise<void> {
  // The first is not known before the application is ready.
  const language = normalizeLanguage(app.getLocale() || app.getPreferredSystemLanguages()[0]);
  const { errors } = language === 'ko' ? koreanResources : englishResources;
  const reason = messageOf(error);
  console.error('[MAIN] 시작 실패', error);
  // The console goes to the log file; whoever started the application from a terminal looks here.
  process.stderr.write(`${errors.startFailed}: ${reason}\n`);
  dialog.showErrorBox(errors.startFailed, `${errors.startFailedDescription}\n\n${reason}`);
  await errorReporter.flush();
  app.exit(1);
}
