/** The local date as YYYY-MM-DD, used in file names. */
export function formatLocalDate(ts: number): string {
  const date = new Date(ts);
  const year = String(date.getFullYear()).padStart(4, '0');
  return `${year}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;
}

function twoDigits(value: number): string {
  return String(value).padStart(2, '0');
}
