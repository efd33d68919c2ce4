/*
 * Puts a schedule into Korean or English words. A single moment is formatted as a date, while a
 * cron pattern is compared with a few simple shapes, from daily to monthly.
 */
import type { LanguageCode } from '#shared/i18n/language.ts';
import type { Schedule } from './schedule.ts';

/** Days of the month and of the week, as patterns of cron have them. */
const pattern = /^(\d{1,2}) (\d{1,2}) (\*|\d{1,2}) \* (\*|[0-7]([,-][0-7])*)$/;

/** Describes a schedule in words. Patterns that can't be described are returned as they are. */
export function scheduleText({ cron, run_at, timezone }: Schedule, language: LanguageCode): string {
  if (cron === null) {
    // In the zone of the job, not of the machine: midnight UTC reads 09:00 for Asia/Seoul.
    const format = { dateStyle: 'long', timeStyle: 'short', hourCycle: 'h23', timeZone: timezone } as const;
    return new Intl.DateTimeFormat(language === 'ko' ? 'ko' : 'en-GB', format).format(new Date(run_at ?? 0));
  }
  // If the pattern doesn't match, `day` and `weekdays` stay undefined, no condition below holds
  // and the cron text itself is returned.
  const [, minute = '', hour = '', day, weekdays] = pattern.exec(cron) ?? [];
  const time = `${hour.padStart(2, '0')}:${minute.padStart(2, '0')}`;
  const isKorean = language === 'ko';
  if (day === '*' && weekdays === '*') return isKorean ? `매일 ${time}` : `Every day at ${time}`;
  if (day === '*' && weekdays === '1-5') return isKorean ? `평일 ${time}` : `Weekdays at ${time}`;
  // Single days only, so '1,5' is described but '2-4' is not.
  if (day === '*' && weekdays && !weekdays.includes('-')) {
    const days = weekdays.split(',').map((number) => weekdayName(Number(number), language));
    if (isKorean) return `매주 ${days.join(', ')} ${time}`;
    return `Every ${new Intl.ListFormat('en').format(days)} at ${time}`;
  }
  if (day && weekdays === '*') {
    return isKorean ? `매월 ${day}일 ${time}` : `Monthly on the ${ordinal(Number(day))} at ${time}`;
  }
  return cron;
}

/**
 * Plural rules know the exceptions: 22 gives 22nd, but 12 gives 12th.
 */
function ordinal(number: number): string {
  const endings: Partial<Record<Intl.LDMLPluralRule, string>> = { one: 'st', two: 'nd', few: 'rd' };
  return `${number}${endings[new Intl.PluralRules('en', { type: 'ordinal' }).select(number)] ?? 'th'}`;
}

function weekdayName(number: number, language: LanguageCode): string {
  // The first of February 1970 was a Sunday.
  const date = new Date(Date.UTC(1970, 1, 1 + number));
  // Cron may write Sunday as 0 or 7, and both the 1st and the 8th of that month are Sundays.
  // Reading the date in UTC, as it was made, keeps the machine's zone from shifting the day.
  return new Intl.DateTimeFormat(language, { weekday: 'long', timeZone: 'UTC' }).format(date);
}
