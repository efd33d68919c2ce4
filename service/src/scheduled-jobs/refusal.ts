/*
 * Turns a reason for refusing a scheduled job into an HTTP error, with a status, a translated
 * sentence and a code.
 */
import { HTTPException } from 'hono/http-exception';
import type { ContentfulStatusCode } from 'hono/utils/http-status';
import type { LanguageCode } from '#shared/i18n/language.ts';
import type { ScheduledJobsRefusal } from '#shared/service-api/scheduled-jobs.ts';
import { scheduledJobTexts } from './texts.ts';

type Code = ScheduledJobsRefusal['error'];

/**
 * `satisfies` ties the codes to the shared type, and Partial allows it to have codes without an
 * entry here.
 */
const kinds = {
  SCHEDULED_JOBS_LIMIT: { status: 409, text: 'limit' },
  SCHEDULE_INVALID: { status: 422, text: 'scheduleInvalid' },
  SCHEDULED_JOB_NOT_FOUND: { status: 404, text: 'notFound' },
  HEADLESS_RUN_START_FAILED: { status: 503, text: 'startFailed' },
} as const satisfies Partial<
  Record<
    Code,
    { status: ContentfulStatusCode; text: 'limit' | 'scheduleInvalid' | 'notFound' | 'startFailed' }
  >
>;

/** What scheduled jobs are refused with: clients know the reason by its code. */
export function refusal(
  error: keyof typeof kinds,
  language: LanguageCode,
  data?: ScheduledJobsRefusal['data'],
): HTTPException {
  const { status, text } = kinds[error];
  const message = scheduledJobTexts[language][text];
  // The sentence stands in both `detail` and `message`. `data` is left out of the JSON when
  // undefined.
  const body = { detail: message, error, message, data };
  return new HTTPException(status, { message, res: Response.json(body, { status }) });
}
