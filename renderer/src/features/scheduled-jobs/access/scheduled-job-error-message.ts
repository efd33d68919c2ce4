/*
 * Turns whatever a failed call threw into one translated sentence. An answer of the service is
 * judged by the error name in its body, and other errors only by whether the network failed.
 */
import type { TFunction } from 'i18next';
import { AppError } from '#shared/errors/app-error.ts';
import { APIError } from '#shared/http/api-error.ts';

/** The message for the user after a failed call. */
export function scheduledJobErrorMessage(error: unknown, t: TFunction<'scheduledJobs'>): string {
  if (error instanceof APIError) return refusalMessage(error, t);
  const isNetwork = error instanceof AppError && Array.isArray(error.code) && error.code.includes('Network');
  return t(isNetwork ? 'errors.network' : 'errors.generic');
}

function refusalMessage({ status, details }: APIError, t: TFunction<'scheduledJobs'>): string {
  const { error, message, data } = recordOf(details);
  // A message that isn't a string counts as missing, so it is never shown.
  const own = typeof message === 'string' ? message : undefined;
  switch (error) {
    case 'SCHEDULED_JOBS_LIMIT': {
      const { limit } = recordOf(data);
      // Without a numeric limit in the answer, the text says 10.
      return t('errors.limit', { limit: typeof limit === 'number' ? limit : 10 });
    }
    case 'SCHEDULE_INVALID':
      return own ?? t('errors.generic');
    case 'SCHEDULED_JOB_NOT_FOUND':
      return t('errors.notFound');
    case 'HEADLESS_RUNS_UNAVAILABLE':
      return t('errors.unavailable');
    case 'HEADLESS_RUN_START_FAILED':
      return own ?? t('toast.runFailed');
    default:
      // The service's own words are shown for an unknown error only with status 422; a 500 with a
      // message stays generic.
      return (status === 422 && own) || t('errors.generic');
  }
}

/**
 * Null, arrays and plain text such as '<html>' become an empty record, so the callers can
 * destructure the result without a check.
 */
function recordOf(value: unknown): Record<string, unknown> {
  const isRecord = typeof value === 'object' && value !== null && !Array.isArray(value);
  return isRecord ? (value as Record<string, unknown>) : {};
}
