/*
 * Reduces a caught value to plain fields that a log record can carry, leaving out a code or stack
 * that the error lacks.
 */
import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import type { ErrorCode } from '#shared/errors/app-error.ts';

export interface ErrorSummary {
  name: string;
  message: string;
  code?: ErrorCode;
  stackPreview?: string;
}

/** Converts an error to a log payload, with the beginning of its stack. */
export function summarizeError(error: unknown): ErrorSummary {
  // A thrown value that isn't an `Error` is described by its type: `null` gives the name "object"
  // and the message "null".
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
