const FIRST_DAY = Date.UTC(1899, 11, 31);

/** Workbooks know no time zones: a date is its midnight in UTC, a time alone lies before the first day. */
export function dateText(date: Date): string {
  if (Number.isNaN(date.getTime())) return '';
  if (date.getTime() < FIRST_DAY) return date.toLocaleTimeString(undefined, { timeZone: 'UTC' });
  return date.toLocaleDateString(undefined, { timeZone: 'UTC' });
}
