/*
 * Turns anything thrown into a small plain object for log events, with the stack cut to a
 * configured length.
 */
import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import type { ErrorCode } from '#shared/errors/app-error.ts';

export interface DocSyncErrorSummary {
  name: string;
  message: string;
  code?: ErrorCode;
  stackPreview?: string;
}

/** An error as the events of document sync carry it. */
export function summarizeDocSyncError(error: unknown): DocSyncErrorSummary {
  // Code can throw values that aren't errors: `throw 'x'` gives the name "string" and the message
  // "x".
  if (!(error instanceof Error)) return { name: typeof error, message: String(error) };
  const { code } = error as { code?: ErrorCode };
  return {
    name: error.name,
    message: error.message,
    ...(code !== undefined && { code }),
    ...(error.stack && {
      stackPreview: error.stack.slice(0, diagnosticsRuntimeLimits.errorStackPreviewMaxChars),
    }),
  };
}
