import { summarizeError } from '#shared/diagnostics/errors.ts';

interface PageErrorSummary {
  errorName?: string;
  message: string;
  stackPreview?: string;
}

/** As every error in a payload, but with its name as `errorName`. */
export function summarizePageError(value: unknown): PageErrorSummary {
  const { name, ...summary } = summarizeError(value);
  return name === undefined ? summary : { errorName: name, ...summary };
}
