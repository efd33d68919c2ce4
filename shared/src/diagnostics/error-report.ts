import type { ErrorEvent } from '@sentry/core';
import { withoutSecrets } from './without-secrets.ts';

/** Limits how deep attached data is copied. */
const MAX_DEPTH = 12;

/** Thrown by the spreadsheet viewer when users edit a read-only cell. */
const IGNORED_ERROR = 'ReadonlyModeBlock';

/** Errors of the network and of pages that are no faults of the application. */
export const ignoredReportTexts: readonly string[] = [
  'net::ERR_INTERNET_DISCONNECTED',
  'net::ERR_FILE_NOT_FOUND',
  'No such label',
  'does not exist',
];

/** The text to match against `ignoredReportTexts`. */
export function textOfReport({ message, exception }: ErrorEvent): string {
  return message || exception?.values?.[0]?.value || '';
}

/** Removes secrets from a report; undefined if it should not be sent. */
export function prepareErrorReport(
  report: ErrorEvent,
  ignoredTexts: readonly string[] = ignoredReportTexts,
): ErrorEvent | null {
  const text = textOfReport(report);
  if (ignoredTexts.some((ignored) => text.includes(ignored))) return null;
  if (report.exception?.values?.some(({ type }) => type === IGNORED_ERROR)) return null;
  return withoutSecrets(report, MAX_DEPTH) as ErrorEvent;
}
