import { diagnosticsRuntimeLimits } from './limits.ts';

export interface ErrorSummary {
  name?: string;
  message: string;
  stackPreview?: string;
}

/** Converts an error to a payload. */
export function summarizeError(value: unknown): ErrorSummary {
  if (!(value instanceof Error)) return { message: plainText(value) };
  return {
    name: value.name,
    message: value.message,
    ...(value.stack && {
      stackPreview: value.stack.slice(0, diagnosticsRuntimeLimits.errorStackPreviewMaxChars),
    }),
  };
}

export function summarizeRejection(reason: unknown): ErrorSummary | { reason: unknown } {
  return reason instanceof Error ? summarizeError(reason) : { reason };
}

/** Some values can't be converted to text, such as objects without a prototype. */
function plainText(value: unknown): string {
  try {
    return String(value);
  } catch {
    return Object.prototype.toString.call(value);
  }
}
