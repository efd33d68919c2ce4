import type { NewJob } from './job-store.ts';

const weekdays = [
  ['일', 'sunday'],
  ['월', 'monday'],
  ['화', 'tuesday'],
  ['수', 'wednesday'],
  ['목', 'thursday'],
  ['금', 'friday'],
  ['토', 'saturday'],
];

const korean =
  /^(?:매일|(?<workdays>평일)|매주 (?<weekday>[월화수목금토일])요일|매월 (?<day>\d{1,2})일)(?:마다|에)? ?(?<half>아침|오전|오후|저녁|밤)? ?(?<hour>\d{1,2})시(?: ?(?:(?<minute>\d{1,2})분|(?<thirty>반)))?(?:에|마다)? (?<prompt>.+)$/s;

const englishTime =
  /(?:every day|(?:on|every) (?<workdays>weekdays?)|every (?<weekday>(?:sun|mon|tues|wednes|thurs|fri|satur)day)|every month on the (?<day>\d{1,2})(?:st|nd|rd|th)?) at (?<hour>\d{1,2})(?::(?<minute>\d{2}))? ?(?<half>am|pm)?/i;

const TITLE_LENGTH = 80;

/** What a question wants done again and again, and when; undefined for one that wants an answer now. */
export function askedJob(question: string): Pick<NewJob, 'title' | 'prompt' | 'cron'> | undefined {
  const found = korean.exec(question.trim()) ?? englishTime.exec(question);
  // "Is there a meeting every day at 9?" wants to know now.
  if (!found?.groups || question.trim().endsWith('?')) return undefined;
  const { workdays, weekday, day, half = '', hour, minute, thirty, prompt } = found.groups;
  const task = (prompt ?? question.replace(found[0], '')).replace(/^[\s,]+|[\s,.]+$/g, '');
  if (!task) return undefined;
  const isLater = /오후|저녁|밤|pm/i.test(half) && Number(hour) < 12;
  const isMidnight = /오전|am/i.test(half) && Number(hour) === 12;
  const days = workdays
    ? '1-5'
    : weekday
      ? `${weekdays.findIndex((names) => names.includes(weekday.toLowerCase()))}`
      : '*';
  const hours = isMidnight ? 0 : Number(hour) + (isLater ? 12 : 0);
  const cron = `${thirty ? 30 : Number(minute ?? 0)} ${hours} ${day ? Number(day) : '*'} * ${days}`;
  return { title: task.slice(0, TITLE_LENGTH), prompt: task, cron };
}
