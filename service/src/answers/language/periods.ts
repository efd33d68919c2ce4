/** A time that a question names, as it names it. Without a year the latest is meant that has been. */
interface Named {
  year?: number;
  month?: number;
  day?: number;
  /** From 1. */
  quarter?: number;
  half?: number;
  relative?: { unit: Unit; ago: number };
  /** So many of them up to today. */
  latest?: { unit: Unit; count: number };
  /** "since March" has no end, "until March" no beginning, and "before March" ends where that begins. */
  open?: 'since' | 'until' | 'before' | 'after';
}

type Unit = 'day' | 'week' | 'month' | 'year';

/** Days as "2026-03-01". */
export interface Period {
  from?: string;
  /** The first day that is no longer in it. */
  to?: string;
}

export interface AskedPeriod {
  /** Where it leaves out the year, that depends on the latest day that there is something of. */
  isYearless: boolean;
  /** "Last month" is another one each month. */
  isRelative: boolean;
  at(today: Date): Period;
}

const monthNames = 'jan feb mar apr may jun jul aug sep oct nov dec'.split(' ');
const month =
  '(?<month>jan(?:uary)?|feb(?:ruary)?|mar(?:ch)?|apr(?:il)?|may|june?|july?|aug(?:ust)?|sept?(?:ember)?|oct(?:ober)?|nov(?:ember)?|dec(?:ember)?)\\b';
const year = '(?<year>(?:19|20)\\d\\d)';
const day = '(?<day>\\d{1,2})';
const opening =
  '(?:(?<open>since|until|till|by|before|after|from|to|and|between)\\s+)?(?:(?:in|on|of|for|during|the)\\s+){0,3}';
const koreanYear = `(?:${year}년\\s?|(?<past>올해|금년|재작년|작년|지난해|전년)\\s?)`;
const closing =
  '(?:에서|에는|에|의|은|는)?(?:\\s?(?<close>부터|이후|이래|까지|이전|전))?(?:에서|에는|에|의|은|는)?';
const counted = '(?<count>\\d{1,3})';

/** The first that fits counts. */
const forms = [
  new RegExp(`${opening}(?<!\\d)${year}[-./](?<month>\\d{1,2})(?:[-./]${day})?(?![\\d-])${closing}`, 'i'),
  new RegExp(`${koreanYear}?(?<!\\d)(?<month>\\d{1,2})월(?!\\p{L}*세)(?:\\s?${day}일)?${closing}`, 'u'),
  new RegExp(`${koreanYear}?(?<quarter>[1-4])\\s?(?:사)?분기${closing}`),
  new RegExp(`${koreanYear}?(?<half>[상하])반기${closing}`),
  new RegExp(`(?<!\\d)${year}년(?:도)?${closing}`),
  new RegExp(`(?<latest>최근|지난)\\s?${counted}\\s?(?<unit>일|주|개월|달|년)(?:간|\\s?동안)?(?:에|의)?`),
  new RegExp(
    `(?<relative>오늘|어제|그저께|그제|(?:이번|금|지지난|지난|저번|저저번)\\s?(?:주|달|월|해)|재작년|작년|전년|올해|금년)(?!\\p{L}*(?:문|말))${closing}`,
    'u',
  ),
  new RegExp(`${opening}${day}(?:st|nd|rd|th)?\\s(?:of\\s)?${month}(?:,?\\s${year})?`, 'i'),
  new RegExp(`${opening}${month}\\s${day}(?:st|nd|rd|th)?(?!\\d)(?:,?\\s${year})?`, 'i'),
  new RegExp(`${opening}${month}\\s${year}`, 'i'),
  // Elsewhere "may" and "mar" are other words.
  new RegExp(
    `\\b(?<open>since|until|till|by|before|after|from|to|and|between|in|of|for|during|last|this)\\s+${month}`,
    'i',
  ),
  new RegExp(
    `${opening}(?:q(?<quarter>[1-4])|(?<ordinal>first|second|third|fourth)\\s(?<part>quarter|half))\\b(?:\\s(?:of\\s)?${year})?`,
    'i',
  ),
  new RegExp(
    `(?:in|over|during|for)?\\s{0,3}(?:the\\s)?\\b(?<latest>last|past)\\s${counted}\\s(?<unit>day|week|month|year)s?\\b`,
    'i',
  ),
  new RegExp(
    `${opening}\\b(?<relative>(?:day|week|month|year)\\sbefore\\s(?:last|yesterday)|today|yesterday|(?:this|last)\\s(?:week|month|year|yr))(?:['’]s)?\\b`,
    'i',
  ),
  new RegExp(
    `\\b(?<open>since|until|till|by|before|after|from|to|and|between|in|of|for|during)\\s+${year}\\b(?!-)`,
    'i',
  ),
];

/** A question names a time or the two ends of one. */
const MAX_NAMED = 2;

/** Behind these a number names one of them. */
const numbered = 'order|invoice|bill|number|no|id|code|room|part|item|model|customer';
const bareYear = new RegExp(
  `(?<=^|\\p{L} )(?<!\\b(?:${numbered}) )(?=(?:19|20)\\d\\d(?![-\\d])[^\\d]*$)`,
  'iu',
);

/** Not those that are other words, too. */
const bareMonth =
  /(?<=^|\s)(?=(?:jan(?:uary)?|feb(?:ruary)?|apr(?:il)?|june|july|aug(?:ust)?|sept?(?:ember)?|oct(?:ober)?|nov(?:ember)?|dec(?:ember)?)\b)/i;

/** The same where a time is expected: "sales 2026" and "orders dec" name one, "order 2026" doesn't. */
export function readBarePeriod(question: string): ReturnType<typeof readPeriod> {
  const read = readPeriod(question);
  return read.period ? read : readPeriod(question.replace(bareYear, 'in ').replace(bareMonth, 'in '));
}

/** Reads the times that a question names; `rest` is the question without them. */
export function readPeriod(question: string): { period?: AskedPeriod; rest: string } {
  const found: { place: number; named: Named }[] = [];
  let rest = question;
  for (const form of forms) {
    for (let match = form.exec(rest); match && found.length < MAX_NAMED; match = form.exec(rest)) {
      const [{ length }] = match;
      found.push({ place: match.index, named: readNamed(match.groups ?? {}) });
      rest = rest.slice(0, match.index) + ' '.repeat(length) + rest.slice(match.index + length);
    }
  }
  if (found.length === 0) return { rest };
  const inOrder = found.sort((a, b) => a.place - b.place).map(({ named }) => named);
  // "From January to March 2026" names the year once.
  const year = inOrder.find((one) => one.year)?.year;
  const named = inOrder.map((one) => (one.relative || one.latest ? one : { year, ...one }));
  const isYearless = named.every(({ year, relative, latest }) => !year && !relative && !latest);
  const isRelative = named.some(({ relative, latest }) => relative || latest);
  return { rest, period: { isYearless, isRelative, at: (today) => boundsOf(named, today) } };
}

const opens: Record<string, Named['open']> = {
  since: 'since',
  from: 'since',
  between: 'since',
  부터: 'since',
  이후: 'since',
  이래: 'since',
  after: 'after',
  until: 'until',
  till: 'until',
  by: 'until',
  to: 'until',
  and: 'until',
  까지: 'until',
  before: 'before',
  이전: 'before',
  전: 'before',
};

const units: Record<string, Unit> = {
  일: 'day',
  주: 'week',
  개월: 'month',
  달: 'month',
  월: 'month',
  년: 'year',
  해: 'year',
};

function readNamed(groups: Record<string, string | undefined>): Named {
  const { relative, latest, past, half, ordinal, part } = groups;
  const number = (text?: string) => (text === undefined ? undefined : Number(text));
  const place = ordinal && ['first', 'second', 'third', 'fourth'].indexOf(ordinal.toLowerCase()) + 1;
  const monthName = groups.month?.toLowerCase().slice(0, 3) ?? '';
  const unit = units[groups.unit ?? ''] ?? (groups.unit?.toLowerCase() as Unit);
  return {
    ...(groups.year && { year: Number(groups.year) }),
    month: monthNames.includes(monthName) ? monthNames.indexOf(monthName) + 1 : number(groups.month),
    day: number(groups.day),
    quarter: part === 'quarter' ? Number(place) : number(groups.quarter),
    half: part === 'half' ? Number(place) : (half && (half === '상' ? 1 : 2)) || undefined,
    ...(latest && { latest: { unit, count: Number(groups.count) } }),
    ...((relative || past) && { relative: readRelative(relative ?? past ?? '') }),
    open: opens[(groups.close ?? groups.open)?.toLowerCase() ?? ''],
  };
}

function readRelative(text: string): Named['relative'] {
  if (/오늘|today/i.test(text)) return { unit: 'day', ago: 0 };
  if (/그저께|그제|before yesterday/i.test(text)) return { unit: 'day', ago: 2 };
  if (/어제|yesterday/i.test(text)) return { unit: 'day', ago: 1 };
  const unit = /주|week/i.test(text) ? 'week' : /달|월|month/i.test(text) ? 'month' : 'year';
  if (/지지난|저저번|재작년|before last/i.test(text)) return { unit, ago: 2 };
  return { unit, ago: /지난|저번|작년|전년|last/i.test(text) ? 1 : 0 };
}

function boundsOf(named: readonly Named[], today: Date): Period {
  const period: Period = {};
  for (const one of named) {
    const [first, end] = daysOf(one, today);
    const isSecond = named.length > 1 && one === named[1];
    const open = one.open ?? (named.length > 1 ? (isSecond ? 'until' : 'since') : undefined);
    if (open === 'since' || !open) period.from = iso(first);
    if (open === 'after') period.from = iso(end);
    if (open === 'until' || !open) period.to = iso(end);
    if (open === 'before') period.to = iso(first);
  }
  return period;
}

/** Without its year a time is meant that is over, or of which so much is. */
const BEGUN = 0.25;

/** The first day, and the first that is no longer in it. */
function daysOf({ relative, latest, ...named }: Named, today: Date): [Date, Date] {
  const now = { year: today.getFullYear(), month: today.getMonth(), day: today.getDate() };
  if (latest) {
    const back = { day: 0, week: 0, month: 0, year: 0, [latest.unit]: latest.count };
    const first = date(now.year - back.year, now.month - back.month, now.day + 1 - back.day - 7 * back.week);
    return [first, date(now.year, now.month, now.day + 1)];
  }
  if (relative && relative.unit !== 'year') {
    const { unit, ago } = relative;
    if (unit === 'month') return [date(now.year, now.month - ago, 1), date(now.year, now.month - ago + 1, 1)];
    const monday = now.day - ((today.getDay() + 6) % 7);
    const first = unit === 'week' ? monday - 7 * ago : now.day - ago;
    return [date(now.year, now.month, first), date(now.year, now.month, first + (unit === 'week' ? 7 : 1))];
  }
  const { quarter, half, day } = named;
  const months = quarter ? 3 : half ? 6 : named.month ? 1 : 12;
  const first = (quarter ?? half ?? named.month ?? 1) * months - months;
  const told = relative ? now.year - relative.ago : named.year;
  // In early January "the first half" is that of last year.
  const begun = date(now.year, first, 1 + 30 * months * BEGUN);
  const year = told ?? (begun > date(now.year, now.month, now.day) ? now.year - 1 : now.year);
  if (day) return [date(year, first, day), date(year, first, day + 1)];
  return [date(year, first, 1), date(year, first + months, 1)];
}

/** Counted from the beginning of the year, so that what overflows goes on in the next month. */
function date(year: number, month: number, day: number): Date {
  return new Date(Date.UTC(year, month, day));
}

function iso(date: Date): string {
  return date.toISOString().slice(0, 10);
}
