import { expect, test } from 'vitest';
import { formatScheduleTime } from './format-schedule-time.ts';

const now = new Date(2025, 0, 1);
/** As the service writes it, whatever zone this machine is in. */
const utc = new Date(2025, 5, 6, 9, 5).toISOString();

test.each([
  [utc, 'en', '6/6(Fri) 09:05'],
  [utc, 'ko', '6/6(금) 09:05'],
  [utc.replace('Z', ''), 'en-GB', '6/6(Fri) 09:05'],
  [utc.replace('Z', '+0000'), 'en', '6/6(Fri) 09:05'],
  [new Date(2026, 11, 31, 23, 59).toISOString(), 'en', '2026/12/31(Thu) 23:59'],
  ['soon', 'en', ''],
  [null, 'en', ''],
])('%s is shown in %s as "%s"', (time, language, expected) => {
  expect(formatScheduleTime(time, language, now)).toBe(expected);
});
