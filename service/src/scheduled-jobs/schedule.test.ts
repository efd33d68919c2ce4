/*
 * Tests at what moment a schedule first runs and how it is put into words. The current time is
 * passed in, so the results don't depend on the clock or zone of the machine.
 */
import { expect, test } from 'vitest';
import { firstRun, followingRun } from './schedule.ts';
import { scheduleText } from './schedule-text.ts';

/**
 * A Saturday, already 21:00 in Seoul. The next 9 o'clock there is thus midnight UTC, and the next
 * weekday is Monday the 10th.
 */
const now = new Date('2025-03-08T12:00:00Z');
const once = (run_at: string, timezone = 'Asia/Seoul') => ({ cron: null, run_at, timezone });
const repeated = (cron: string, timezone = 'Asia/Seoul') => ({ cron, run_at: null, timezone });

// The undefined ones include a day that never comes, four or six fields instead of five, an
// unknown zone, and both or neither of `cron` and `run_at`. A moment 30 seconds ago still counts,
// one an hour ago doesn't.
test.each([
  [repeated('0 9 * * *'), '2025-03-09T00:00:00.000Z'],
  [repeated('0 9 * * 1-5', 'Europe/London'), '2025-03-10T09:00:00.000Z'],
  // In New York the clock goes from 2 to 3 that night.
  [repeated('30 2 * * *', 'America/New_York'), '2025-03-09T07:00:00.000Z'],
  [repeated('0 9 31 2 *'), undefined],
  [repeated('0 9 * *'), undefined],
  [repeated('0 0 9 * * *'), undefined],
  [repeated('0 9 * * *', 'Asia/Nowhere'), undefined],
  [once('2025-03-08T12:30:00.000Z'), '2025-03-08T12:30:00.000Z'],
  [once('2025-03-08T11:59:30.000Z'), '2025-03-08T11:59:30.000Z'],
  [once('2025-03-08T11:00:00.000Z'), undefined],
  [once('tomorrow'), undefined],
  [{ ...repeated('0 9 * * *'), run_at: '2025-03-08T12:30:00.000Z' }, undefined],
  [{ cron: null, run_at: null, timezone: 'Asia/Seoul' }, undefined],
])('%j first runs at %s', (schedule, expected) => {
  expect(firstRun(schedule, now)?.toISOString()).toBe(expected);
});

// Holds even though the moment is still ahead, since only `cron` is looked at.
test('a single run has no other after it', () => {
  expect(followingRun(once('2025-03-08T12:30:00.000Z'), now)).toBeUndefined();
});

test.each([
  [repeated('0 9 * * *'), '매일 09:00', 'Every day at 09:00'],
  [repeated('30 17 * * 1-5'), '평일 17:30', 'Weekdays at 17:30'],
  [repeated('5 7 * * 1,5'), '매주 월요일, 금요일 07:05', 'Every Monday and Friday at 07:05'],
  [repeated('0 8 1 * *'), '매월 1일 08:00', 'Monthly on the 1st at 08:00'],
  [repeated('*/5 8-18 * * *'), '*/5 8-18 * * *', '*/5 8-18 * * *'],
  [once('2025-06-04T00:00:00.000Z'), '2025년 6월 4일 09:00', '4 June 2025 at 09:00'],
])('%j in words', (schedule, korean, english) => {
  expect([scheduleText(schedule, 'ko'), scheduleText(schedule, 'en')]).toEqual([korean, english]);
});
