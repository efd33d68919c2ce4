const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
const WEEK = 7 * DAY;
const MONTH = 30 * DAY;
const YEAR = 365 * DAY;

export type RelativeTimeUnit = 'minute' | 'hour' | 'day' | 'week' | 'month' | 'year';

/** How long ago something was, in the largest unit that fits; nothing for what is no time. */
export function relativeTime(
  time: string | null | undefined,
  now: number,
): { unit: RelativeTimeUnit; count: number } | undefined {
  const elapsed = Math.max(0, now - Date.parse(time ?? ''));
  if (Number.isNaN(elapsed)) return undefined;
  if (elapsed < HOUR) return { unit: 'minute', count: Math.max(1, Math.floor(elapsed / MINUTE)) };
  if (elapsed < DAY) return { unit: 'hour', count: Math.floor(elapsed / HOUR) };
  if (elapsed < WEEK) return { unit: 'day', count: Math.floor(elapsed / DAY) };
  if (elapsed < MONTH) return { unit: 'week', count: Math.floor(elapsed / WEEK) };
  const months = Math.floor(elapsed / MONTH);
  if (months < 12) return { unit: 'month', count: months };
  return { unit: 'year', count: Math.max(1, Math.floor(elapsed / YEAR)) };
}
