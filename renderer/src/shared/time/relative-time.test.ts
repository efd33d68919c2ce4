import { expect, test } from 'vitest';
import { relativeTime } from './relative-time.ts';

const now = Date.parse('2026-01-31T12:00:00Z');
const minute = 60_000;
const day = 24 * 60 * minute;

test.each([
  [-minute, 'minute', 1],
  [30_000, 'minute', 1],
  [59 * minute, 'minute', 59],
  [60 * minute, 'hour', 1],
  [day - 1, 'hour', 23],
  [6 * day, 'day', 6],
  [7 * day, 'week', 1],
  [29 * day, 'week', 4],
  [30 * day, 'month', 1],
  [359 * day, 'month', 11],
  [360 * day, 'year', 1],
  [800 * day, 'year', 2],
])('%i ms are told as %s %i', (elapsed, unit, count) => {
  expect(relativeTime(new Date(now - elapsed).toISOString(), now)).toEqual({ unit, count });
});

test('what is no time is not told', () => {
  expect(relativeTime('soon', now)).toBeUndefined();
  expect(relativeTime(null, now)).toBeUndefined();
});
