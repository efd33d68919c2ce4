const FIRST_DAY = Date.UTC(1899, 11, 31);

/** Dates of workbooks are read as UTC. A time without a date lies before the first day of their calendar. */
export function dateText(date: Date): string {
  if (Number.isNaN(date.getTime())) return '';
  if (date.getTime() < FIRST_DAY) return date.toLocaleTimeString(undefined, { timeZone: 'UTC' });
  return date.toLocaleDateString(undefined, { timeZone: 'UTC' });
}
