import { app, dialog } from 'electron';
import { messageOf } from '#shared/errors/describe-error.ts';
import { codeOfError, DISK_FULL } from '#shared/errors/error-text.ts';
import { normalizeLanguage } from '#shared/i18n/language.ts';
import { englishResources, koreanResources } from '#shared/i18n/resources.ts';
import { areaLog } from '#shared/log/area-log.ts';
import type { ErrorReporter } from '../features/diagnostics/console/error-reporter.ts';

const log = areaLog('MAIN');

/**
 * Shows why the application can't start, and quits. Uses the language of the system, because the settings may
 * be unreadable.
 */
export async function endFailedStart(error: unknown, errorReporter: ErrorReporter): Promise<void> {
  // `getLocale` is empty before the application is ready.
  const language = normalizeLanguage(app.getLocale() || app.getPreferredSystemLanguages()[0]);
  const { errors } = language === 'ko' ? koreanResources : englishResources;
  const reason = codeOfError(error) === DISK_FULL ? errors.diskFull : messageOf(error);
  log.error('시작 실패', error);
  // The console is redirected to the log file, so errors are also printed here for users of a terminal.
  process.stderr.write(`${errors.startFailed}: ${reason}\n`);
  dialog.showErrorBox(errors.startFailed, `${errors.startFailedDescription}\n\n${reason}`);
  await errorReporter.flush();
  app.exit(1);
}
