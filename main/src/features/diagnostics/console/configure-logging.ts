import { app, session } from 'electron';
import { AppError } from '#shared/errors/app-error.ts';
import type { BuildSettings } from '#shared/settings/build-settings.ts';
import { sendConsoleToFile } from './console-log-file.ts';
import { type ErrorReporter, silentErrorReporter } from './error-reporter.ts';
import { prepareErrorReport } from './prepare-error-report.ts';

type ReportingSettings = Pick<
  BuildSettings,
  'errorReportingEndpoint' | 'errorReportingEnabled' | 'sharedSessionPartition'
>;

/** Catches from the first moment what no structured event tells: the console, and errors nobody expected. */
export function configureLogging(
  settings: ReportingSettings,
  errorReporter: ErrorReporter = silentErrorReporter,
): void {
  const consoleError = takeOverConsole();
  try {
    errorReporter.start({
      endpoint: settings.errorReportingEndpoint,
      enabled: settings.errorReportingEnabled,
      getSession: () => session.fromPartition(settings.sharedSessionPartition),
      consoleLevels: ['error'],
      normalizeDepth: 6,
      ignoredErrorNames: ['ReadonlyModeBlock'],
      beforeSend: prepareErrorReport,
    });
  } catch (error) {
    console.error('[LOG] 오류 리포터 초기화 실패', error);
  }
  // Only now does a console line become a report.
  if (consoleError) console.error(consoleError);
}

function takeOverConsole(): AppError | undefined {
  try {
    sendConsoleToFile(app.getPath('logs'));
    return undefined;
  } catch (cause) {
    return new AppError({ code: ['Log', 'LogLibraryInit'], message: '로그 라이브러리 초기화 실패', cause });
  }
}
