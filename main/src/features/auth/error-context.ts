import { APIError } from '#shared/http/api-error.ts';

/** What a log event tells of a failure: never its cause or details, which may quote what was sent. */
export function toErrorContext(error: unknown): Record<string, unknown> {
  if (!(error instanceof Error)) return { errorMessage: String(error) };
  const { name: errorName, message: errorMessage } = error;
  return error instanceof APIError
    ? { errorName, errorMessage, status: error.status }
    : { errorName, errorMessage };
}
