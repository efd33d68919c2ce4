import { Wording } from '../acting/command/wording.ts';
import { reminderOf } from '../runs/question/reminder.ts';
import type { NewJob } from './job-store.ts';

const weekdays = [
  ['일', 'sun'],
  ['월', 'mon'],
  ['화', 'tue'],
  ['수', 'wed'],
  ['목', 'thu'],
  ['금', 'fri'],
  ['토', 'sat'],
];

const weekday = '(?:sun|mon|tues|wednes|thurs|fri|satur)days?';
const partOfDay = '(?: (?:morning|afternoon|evening|night)s?)?';
const listOf = (name: string) => `${name}(?:(?:,| and|, and) ${name})*`;

/** How people say on which days; the first that fits counts. */
const repeated = [
  /(?:매일|날마다)(?: ?(?:아침|저녁|밤))?(?:마다|에)?|(?:아침|저녁|밤)마다/,
  /(?<workdays>평일)(?: ?(?:아침|저녁|밤))?(?:마다|에는|에)?/,
  /매주 ?(?<weekdays>[월화수목금토일](?:요일)?(?:[,과와]? ?[월화수목금토일](?:요일)?)*)(?:마다|에)?(?![\p{L}])/u,
  /(?<weekdays>[월화수목금토일]요일)마다/,
  /(?:매월|매달|달마다) ?(?<day>\d{1,2})일(?:마다|에)?/,
  /\b(?:(?:every|each) (?:single )?(?:day|morning|afternoon|evening|night)|daily)\b/i,
  new RegExp(`\\b(?:on |every )+(?<workdays>weekdays?)${partOfDay}\\b`, 'i'),
  new RegExp(`\\b(?:every|each|weekly on) (?<weekdays>${listOf(weekday)})${partOfDay}\\b`, 'i'),
  new RegExp(`\\bon (?<weekdays>${listOf(`${weekday}(?<=s)`)})\\b`, 'i'),
  /\b(?:every month|each month|monthly) on the (?<day>\d{1,2})(?:st|nd|rd|th)?\b/i,
  /\b(?:on )?the (?<day>\d{1,2})(?:st|nd|rd|th)? of (?:every|each) month\b/i,
];

const months = 'jan feb mar apr may jun jul aug sep oct nov dec'.split(' ');
const month = `(?:${months.join('|')})[a-z]*`;

/** One day, counted from today or named. */
const single = [
  /(?<soon>오늘|내일|모레)(?: ?(?:아침|저녁|밤))?(?:에)?/,
  /(?<month>\d{1,2})월 ?(?<date>\d{1,2})일(?:에)?/,
  /(?:이번 ?주 |다음 ?주 )?(?<named>[월화수목금토일])요일(?:에)/,
  /\b(?<soon>today|tonight|the day after tomorrow|tomorrow)(?: (?:morning|afternoon|evening|night))?\b/i,
  new RegExp(`\\b(?:on )?(?<date>\\d{1,2})(?:st|nd|rd|th)? (?:of )?(?<month>${month})\\b`, 'i'),
  new RegExp(`\\b(?:on )?(?<month>${month}) (?<date>\\d{1,2})(?:st|nd|rd|th)?\\b`, 'i'),
  new RegExp(`\\b(?:on|next|this) (?<named>${weekday})\\b`, 'i'),
];
const daysAhead: Record<string, number> = { 내일: 1, tomorrow: 1, 모레: 2, 'the day after tomorrow': 2 };

/** A while from now. */
const ahead = [
  /(?<count>\d+|한|두|세|네|다섯) ?(?<unit>분|시간|일) ?(?:뒤|후|있다가)(?:에)?/,
  /\bin (?<count>\d+|an?|one|two|three|half an) (?<unit>minute|hour|day)s?\b/i,
];
const minutesOf: Record<string, number> = { 분: 1, minute: 1, 시간: 60, hour: 60, 일: 1440, day: 1440 };
const counts: Record<string, number> = {
  a: 1,
  an: 1,
  one: 1,
  two: 2,
  three: 3,
  'half an': 0.5,
  한: 1,
  두: 2,
  세: 3,
  네: 4,
  다섯: 5,
};

const clock = [
  /(?:(?:아침|오전|새벽|낮|오후|저녁|밤) ?)?(?<hour>\d{1,2})시(?!간)(?: ?(?:(?<minute>\d{1,2})분|(?<thirty>반)))?(?:에|마다)?/,
  /(?<noon>정오)(?:에)?|(?<midnight>자정)(?:에)?/,
  /\b(?:at )?(?<hour>\d{1,2})(?::(?<minute>\d{2}))? ?(?:am|pm)\b/i,
  /\bat (?<hour>\d{1,2})(?::(?<minute>\d{2}))?(?: ?o['’]clock)?(?![\w:])/i,
  /\b(?:at )?(?:(?<noon>noon)|(?<midnight>midnight))\b/i,
];

/** An order, rather than a statement about what happens again and again. */
const korean = /(?:줘|주[세실십]\S*|줄래\S*)$/;
const english =
  /^(?:please )?(?:remind|tell|send|show|give|list|summari[sz]e|sum|check|write|make|report|e?mail|update|notify|alert|let|look|read|find|compare|count|prepare|open|collect)\b/i;
const TITLE_LENGTH = 80;

/** Orders for a text in which a time may stand, as in "a notice that lunch is served every day at 12". */
const writing =
  /^(?:please )?(?:write|draft|compose|make|create|prepare)\b|(?:써|작성해|만들어) ?(?:줘|주\S*)$/i;
/** What other people read says when something takes place. */
const forOthers =
  /공지|안내|편지|메일|문자|메시지|카톡|초대|알림|\b(?:notice|letter|e-?mail|message|invitation|announcement|note|memo|sign|poster|flyer)s?\b/i;

/** Whether a time is part of what is to be written, and no time to write it. */
function isInText(text: string, day: RegExpExecArray, time: RegExpExecArray | undefined): boolean {
  if (!writing.test(text)) return false;
  const before = text.slice(0, day.index);
  if (!/\p{Script=Hangul}/u.test(text))
    return /\b(?:that|says?|saying|telling)\b|:/i.test(before) || (before !== '' && forOthers.test(before));
  // "매주 월요일 10시에" says when to do something, "매주 월요일 10시 회의" when a meeting is.
  return (
    /[다라]는 /.test(text.slice(day.index)) ||
    (!!time && !/(?:에|마다)$/.test(time[0]) && forOthers.test(text))
  );
}

export type AskedJob = Pick<NewJob, 'title' | 'prompt' | 'cron' | 'run_at'>;

/**
 * What a question wants done later, once or again and again, and when; undefined for one that wants an answer now.
 * One that doesn't say at what time has to be asked for it.
 */
export function askedJob(question: string, now = new Date()): AskedJob | 'needsTime' | undefined {
  // A time within a quotation is part of a text: "Write 'Open every day at 9' in the editor."
  const wording = new Wording(question.trim());
  const { text } = wording;
  // "Is there a meeting every day at 9?" wants to know now.
  if (text.endsWith('?')) return undefined;
  const find = (patterns: readonly RegExp[], within: string) =>
    patterns.map((pattern) => pattern.exec(within)).find(Boolean) ?? undefined;

  const repeats = find(repeated, text);
  const later = repeats ? undefined : find(ahead, text);
  const day = repeats ?? later ?? find(single, text);
  if (!day) return undefined;
  const withoutDay = cut(text, day);
  const time = later ? undefined : find(clock, withoutDay);
  if (isInText(text, day, time)) return undefined;
  const rest = (time ? cut(withoutDay, time) : withoutDay)
    .replace(/^[\s,]+|[\s,.]+$/g, '')
    .replace(/\s*,?\s{2,}/g, ' ');
  const prompt = wording.asSaid(rest);
  if (!prompt) return undefined;

  const isOrder = korean.test(rest) || english.test(rest);
  const isFirst = day.index === 0 || (time && text.startsWith(time[0]));
  // Within a Korean sentence only a request names a time for it, and no statement that is to be written.
  if (/\p{Script=Hangul}/u.test(day[0]) && !isFirst && (!isOrder || /다고 /.test(text.slice(day.index))))
    return undefined;
  if (!repeats && !reminderOf(rest)) return undefined;
  const job = { title: prompt.slice(0, TITLE_LENGTH), prompt };
  if (later) return { ...job, cron: null, run_at: momentAhead(later, now).toISOString() };
  if (!time) return isOrder ? 'needsTime' : undefined;

  const said = `${day[0]} ${time[0]}`;
  const { hour, minute, thirty, noon, midnight } = time.groups ?? {};
  const atHour = noon ? 12 : midnight ? 0 : hourOf(said, Number(hour));
  const atMinute = thirty ? 30 : Number(minute ?? 0);
  if (!repeats) {
    const isTime = atHour < 24 && atMinute < 60;
    return { ...job, cron: null, run_at: isTime ? momentOn(day, atHour, atMinute, now).toISOString() : '' };
  }
  const { workdays, weekdays: names, day: date } = day.groups ?? {};
  const days = workdays ? '1-5' : names ? weekdaysIn(names).join(',') : '*';
  return { ...job, cron: `${atMinute} ${atHour} ${date ? Number(date) : '*'} * ${days}`, run_at: null };
}

function cut(text: string, { 0: found, index }: RegExpExecArray): string {
  return `${text.slice(0, index).replace(/[\s,]+$/, '')} ${text.slice(index + found.length).replace(/^[\s,]+/, '')}`;
}

function weekdaysIn(names: string): number[] {
  const isNamed = ([korean = '', english = '']: readonly string[]) =>
    names.replaceAll('요일', '').includes(korean) || new RegExp(`\\b${english}`, 'i').test(names);
  return weekdays.flatMap((day, number) => (isNamed(day) ? number : []));
}

function momentAhead({ groups = {} }: RegExpExecArray, now: Date): Date {
  const { count = '', unit = '' } = groups;
  const minutes = (counts[count.toLowerCase()] ?? Number(count)) * (minutesOf[unit.toLowerCase()] ?? 0);
  return new Date(now.getTime() + minutes * 60_000);
}

/** By the clock of this machine. A day that is over is meant for the next year or week. */
function momentOn({ groups = {} }: RegExpExecArray, hour: number, minute: number, now: Date): Date {
  const { soon, month: monthName, date, named } = groups;
  const moment = new Date(now);
  moment.setHours(hour, minute, 0, 0);
  if (soon) moment.setDate(moment.getDate() + (daysAhead[soon.toLowerCase()] ?? 0));
  if (monthName) {
    const number = Number(monthName) || months.indexOf(monthName.slice(0, 3).toLowerCase()) + 1;
    moment.setMonth(number - 1, Number(date));
    if (moment < now) moment.setFullYear(moment.getFullYear() + 1);
  }
  if (named) {
    const [day = 0] = weekdaysIn(named);
    moment.setDate(moment.getDate() + ((day - moment.getDay() + 7) % 7));
    if (moment < now) moment.setDate(moment.getDate() + 7);
  }
  return moment;
}

/**
 * The hour of the day, for a time such as "밤 11시" ("11 at night") or "every evening at 6". Without such a word "at 3" is in
 * the afternoon.
 */
function hourOf(time: string, hour: number): number {
  const isNight = /밤|night/i.test(time);
  if (hour === 12) return isNight || /오전|\bam\b|\dam\b/i.test(time) ? 0 : 12;
  const isEarly = /오전|새벽|아침|am\b|morning|:/i.test(time);
  const isLater =
    /오후|저녁|pm\b|afternoon|evening/i.test(time) || (isNight ? hour > 5 : hour < 6 && !isEarly);
  return isLater && hour < 12 ? hour + 12 : hour;
}
