/*
 * Runs a table of failures through scheduledJobErrorMessage and compares the resulting English
 * texts. The rows cover refusals with a known error name, refusals without one, bodies that are
 * not an object, and errors that hold no answer of the service. The expected texts are written
 * out, so a change of the English wording fails here too.
 */
import i18next from 'i18next';
import { beforeAll, expect, test } from 'vitest';
import { AppError } from '#shared/errors/app-error.ts';
import { APIError } from '#shared/http/api-error.ts';
import { i18nOptions } from '#shared/i18n/options.ts';
import { scheduledJobErrorMessage } from './scheduled-job-error-message.ts';

// With initAsync off, init does its work before it returns, so the texts are there for the first
// case.
beforeAll(() => void i18next.init({ ...i18nOptions, lng: 'en', initAsync: false }));

/**
 * No row expects 'Refused', so the error's own message must not reach the user.
 */
const refusal = (status: number, details: unknown) => new APIError(status, 'Refused', details);
const message = 'In the words of the service';
const generic = 'Something went wrong. Try again in a moment';

test.each([
  [
    refusal(409, { error: 'SCHEDULED_JOBS_LIMIT', data: { limit: 3 } }),
    'You can have up to 3 scheduled tasks',
  ],
  [refusal(409, { error: 'SCHEDULED_JOBS_LIMIT' }), 'You can have up to 10 scheduled tasks'],
  [refusal(422, { error: 'SCHEDULE_INVALID', message }), message],
  [refusal(422, { error: 'SCHEDULE_INVALID' }), generic],
  [refusal(404, { error: 'SCHEDULED_JOB_NOT_FOUND', message }), 'Task not found. Refresh the list'],
  [refusal(503, { error: 'HEADLESS_RUNS_UNAVAILABLE' }), "The server for automatic runs isn't ready"],
  [refusal(503, { error: 'HEADLESS_RUN_START_FAILED' }), "Couldn't start the run"],
  [refusal(422, { error: 'ELSE', message }), message],
  [refusal(422, {}), generic],
  [refusal(500, { message }), generic],
  [refusal(502, '<html>'), generic],
  [new AppError({ code: ['APIClient', 'Network'] }), "Couldn't reach the server. Check your connection"],
  [new AppError({ code: ['APIClient', 'JsonParse'] }), generic],
  [new Error('else'), generic],
])('%s is told as "%s"', (error, expected) => {
  expect(scheduledJobErrorMessage(error, i18next.getFixedT(null, 'scheduledJobs'))).toBe(expected);
});
