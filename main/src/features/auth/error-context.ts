import { APIError } from '#shared/http/api-error.ts';

/** Converts an error to a log payload without its cause and details, which may contain request data. */
export function toErrorContext(error: unknown): Record<string, unknown> {
  if (!(error instanceof Error)) return { errorMessage: String(error) };
  const { name: errorName, message: errorMessage } = error;
  return error instanceof APIError
    ? { errorName, errorMessage, status: error.status }
    : { errorName, errorMessage };
}
