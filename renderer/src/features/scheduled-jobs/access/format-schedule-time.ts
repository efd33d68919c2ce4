import { parseServerTime } from './parse-server-time.ts';

/** In local time, as in "6/16(Mon) 09:00"; with the year if it isn't the current one. */
export function formatScheduleTime(
  serverTime: string | null | undefined,
  language: string,
  now = new Date(),
): string {
  const time = parseServerTime(serverTime);
  if (!time) return '';
  const year = time.getFullYear() === now.getFullYear() ? '' : `${time.getFullYear()}/`;
  const locale = language.startsWith('en') ? 'en-US' : 'ko-KR';
  const weekday = time.toLocaleDateString(locale, { weekday: 'short' });
  const [hours, minutes] = [time.getHours(), time.getMinutes()].map((part) => String(part).padStart(2, '0'));
  return `${year}${time.getMonth() + 1}/${time.getDate()}(${weekday}) ${hours}:${minutes}`;
}
