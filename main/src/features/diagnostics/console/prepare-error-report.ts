import type { ErrorReport } from './error-reporter.ts';

/** Troubles of the network and of pages that are no errors of the application. */
const ignoredTexts = [
  'net::ERR_INTERNET_DISCONNECTED',
  'net::ERR_FILE_NOT_FOUND',
  'net::ERR_CACHE_MISS',
  'No such label',
  'does not exist',
];

/** Drops reports that help nobody and groups the others by the area tag of their console line. */
export function prepareErrorReport(report: ErrorReport): ErrorReport | undefined {
  const text = report.message || report.exceptions?.[0]?.value || '';
  if (ignoredTexts.some((ignored) => text.includes(ignored))) return undefined;
  const tag = /^\[([^\]]+)\]/.exec(text)?.[1];
  return tag ? { ...report, fingerprint: [tag] } : report;
}
