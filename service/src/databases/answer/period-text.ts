/*
 * Turns a period, whose end is the day after its last one, into a text in Korean or British
 * English. The shorter wordings are tried first: a period with an open side, one day, a whole
 * month and a whole year. What fits none of them is written as its first and last day in full.
 */
import type { LanguageCode } from '#shared/i18n/language.ts';
import type { Period } from '../../answers/language/periods.ts';

const locales: Record<LanguageCode, string> = { ko: 'ko-KR', en: 'en-GB' };
const DAY_MS = 24 * 60 * 60 * 1000;

/** Returns texts such as "March 2026", "2026" or "since 2 March 2026", or the first and the last day. */
export function periodText({ from, to }: Period, language: LanguageCode): string {
  const write = (date: Date, parts: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat(locales[language], { ...parts, timeZone: 'UTC' }).format(date);
  const inFull = { day: 'numeric', month: 'long', year: 'numeric' } as const;
  const first = from ? new Date(from) : undefined;
  // The end is exclusive, so a day is taken off: an end of 2026-04-01 gives 31 March 2026.
  const last = to ? new Date(Date.parse(to) - DAY_MS) : undefined;
  if (!first || !last) {
    const day = write(first ?? last ?? new Date(), inFull);
    if (language === 'ko') return `${day}${first ? '부터' : '까지'}`;
    return `${first ? 'since' : 'until'} ${day}`;
  }
  if (first.getTime() === last.getTime()) return write(first, inFull);
  const isFromStart = first.getUTCDate() === 1;
  const isToEnd = to?.endsWith('-01') ?? false;
  const [firstMonth, lastMonth] = [first, last].map((date) =>
    write(date, { month: 'long', year: 'numeric' }),
  );
  if (isFromStart && isToEnd && firstMonth === lastMonth) return `${firstMonth}`;
  // From 2026-01-01 to 2027-01-01 the last day is 31 December 2026, so both years agree and "2026"
  // is enough. Two whole years differ here and are written with both days.
  const isYear =
    from?.endsWith('-01-01') && to?.endsWith('-01-01') && first.getUTCFullYear() === last.getUTCFullYear();
  if (isYear) return write(first, { year: 'numeric' });
  return `${write(first, inFull)} – ${write(last, inFull)}`;
}
