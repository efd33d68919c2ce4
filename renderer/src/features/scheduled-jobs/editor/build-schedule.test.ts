/*
 * Checks that the values of the schedule form become a cron expression or a point in time, or else
 * name what is wrong with them.
 */
import { expect, test } from 'vitest';
import { buildOnceRunAt, buildRepeatCron } from './build-schedule.ts';

/**
 * Valid as it stands, so a row lists only its changes and a refusal can come only from those.
 */
const repeat = { frequency: 'daily', weekdays: [1], dayOfMonth: 1, time: '09:00' } as const;

// The weekly row shows that days are sorted, repeated ones merged and the unknown 7 dropped.
test.each([
  [{}, '0 9 * * *'],
  [{ frequency: 'weekdays', time: '18:30' }, '30 18 * * 1-5'],
  [{ frequency: 'weekly', weekdays: [5, 1, 5, 7], time: ' 7:05 ' }, '5 7 * * 1,5'],
  [{ frequency: 'monthly', dayOfMonth: 31, time: '23:59' }, '59 23 31 * *'],
  [{ frequency: 'weekly', weekdays: [] }, 'weekdays'],
  ...[0, 32, 2.5, Number.NaN].map((dayOfMonth) => [{ frequency: 'monthly', dayOfMonth }, 'dayOfMonth']),
  ...['', '24:00', '9:60', '9:5', '09:00:00'].map((time) => [{ time }, 'time']),
] as [object, string][])('%o repeats as %s', (changes, expected) => {
  const built = buildRepeatCron({ ...repeat, ...changes });
  expect(built.ok ? built.cron : built.error).toBe(expected);
});

// The expected time is built from local parts too, so the test holds in any time zone. Nine
// o'clock itself counts as past.
test.each([
  ['2025-06-30', '09:01', new Date(2025, 5, 30, 9, 1).toISOString()],
  ['2025-06-30', '09:00', 'past'],
  ['2025-06-29', '23:00', 'past'],
  ['2025-07-32', '09:00', 'date'],
  ['2026-02-30', '09:00', 'date'],
  ['', '09:00', 'date'],
  ['2025-07-01', '', 'time'],
])('%s at %s, asked for on the 30th of June at nine, runs at %s', (date, time, expected) => {
  // Months count from 0, so 5 is June.
  const built = buildOnceRunAt({ date, time }, new Date(2025, 5, 30, 9));
  expect(built.ok ? built.run_at : built.error).toBe(expected);
});
