import type { ErrorEvent } from '@sentry/core';
import { withoutSecrets } from './without-secrets.ts';

/** From a report to the attached data of a single stack frame, and what a caller has attached below it. */
const MAX_DEPTH = 12;

/** How the spreadsheet viewer refuses an edit. */
const IGNORED_ERROR = 'ReadonlyModeBlock';

/** Troubles of the network and of pages that are no errors of the application. */
export const ignoredReportTexts: readonly string[] = [
  'net::ERR_INTERNET_DISCONNECTED',
  'net::ERR_FILE_NOT_FOUND',
  'No such label',
  'does not exist',
];

/** What an error report is about. */
export function textOfReport({ message, exception }: ErrorEvent): string {
  return message || exception?.values?.[0]?.value || '';
}

/** The report as it may be sent, or nothing where it would help nobody. */
export function prepareErrorReport(
  report: ErrorEvent,
  ignoredTexts: readonly string[] = ignoredReportTexts,
): ErrorEvent | null {
  const text = textOfReport(report);
  if (ignoredTexts.some((ignored) => text.includes(ignored))) return null;
  if (report.exception?.values?.some(({ type }) => type === IGNORED_ERROR)) return null;
  return withoutSecrets(report, MAX_DEPTH) as ErrorEvent;
}
