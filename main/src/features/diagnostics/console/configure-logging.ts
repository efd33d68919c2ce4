import { app } from 'electron';
import { AppError } from '#shared/errors/app-error.ts';
import { areaLog } from '#shared/log/area-log.ts';
import type { BuildSettings } from '#shared/settings/build-settings.ts';
import { sendConsoleToFile } from './console-log-file.ts';
import { type ErrorReporter, silentErrorReporter } from './error-reporter.ts';

type ReportingSettings = Pick<
  BuildSettings,
  'errorReportingEndpoint' | 'errorReportingEnabled' | 'sharedSessionPartition'
>;

const log = areaLog('LOG');

/** Captures console output and uncaught errors from the start of the process. */
export async function configureLogging(settings: ReportingSettings): Promise<ErrorReporter> {
  const consoleError = takeOverConsole();
  const errorReporter = await startErrorReporter(settings);
  // Printed only now, so that the error reporter sees it.
  if (consoleError) log.error(consoleError);
  return errorReporter;
}

function takeOverConsole(): AppError | undefined {
  try {
    sendConsoleToFile(app.getPath('logs'));
    return undefined;
  } catch (cause) {
    return new AppError({ code: ['Log', 'LogLibraryInit'], message: '로그 라이브러리 초기화 실패', cause });
  }
}

async function startErrorReporter(settings: ReportingSettings): Promise<ErrorReporter> {
  const { errorReportingEnabled, errorReportingEndpoint: endpoint, sharedSessionPartition } = settings;
  if (!errorReportingEnabled || !endpoint) return silentErrorReporter;
  try {
    // Loaded only when needed, because it is slow to load.
    const { createRemoteErrorReporter } = await import('./remote-error-reporter.ts');
    return createRemoteErrorReporter({ endpoint, sessionPartition: sharedSessionPartition });
  } catch (error) {
    log.error('오류 리포터 초기화 실패', error);
    return silentErrorReporter;
  }
}
