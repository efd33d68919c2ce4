/**
 * Turns the values of the schedule form into what a job is stored with: a cron expression if it
 * repeats, or an ISO time if it runs once. buildSchedule picks one of the two builders, and both
 * read the time of day through the same parser. Bad input doesn't throw; it comes back as a
 * refusal that names the first problem found.
 */
export type ScheduleKind = 'repeat' | 'once';
export type Frequency = 'daily' | 'weekdays' | 'weekly' | 'monthly';

interface RepeatingSchedule {
  frequency: Frequency;
  /** From 0, Sunday, to 6. */
  weekdays: readonly number[];
  /**
   * From 1 to 31. In cron, 31 matches only the months that have such a day.
   */
  dayOfMonth: number;
  /** As in "09:00". */
  time: string;
}

interface OneTimeSchedule {
  /** As in "2025-06-30". */
  date: string;
  time: string;
}

export type ScheduleError = 'time' | 'weekdays' | 'dayOfMonth' | 'date' | 'past';
type Refusal = { ok: false; error: ScheduleError };
type Repeat = { ok: true; cron: string } | Refusal;
type Once = { ok: true; run_at: string } | Refusal;

export function buildSchedule(
  kind: ScheduleKind,
  schedule: RepeatingSchedule & OneTimeSchedule,
): Repeat | Once {
  // Only the fields of the chosen kind are checked, so a leftover bad date doesn't block a
  // repeating schedule.
  return kind === 'repeat' ? buildRepeatCron(schedule) : buildOnceRunAt(schedule, new Date());
}

/** A cron expression: minute, hour, day, month, weekday. */
export function buildRepeatCron({ frequency, weekdays, dayOfMonth, time }: RepeatingSchedule): Repeat {
  const timeOfDay = parseTimeOfDay(time);
  if (!timeOfDay) return refuse('time');
  // Cron puts the minute first and the numbers lose their leading zeros: "09:05" becomes "5 9".
  const at = `${timeOfDay.minute} ${timeOfDay.hour}`;
  switch (frequency) {
    case 'daily':
      return { ok: true, cron: `${at} * * *` };
    case 'weekdays':
      return { ok: true, cron: `${at} * * 1-5` };
    case 'weekly': {
      // Filtering the fixed week sorts the days, drops repeats and ignores numbers outside it. The
      // template joins the array with commas, so [5, 1, 5] ends as "1,5". An empty list is
      // refused, as it would leave the cron without its last field.
      const days = [0, 1, 2, 3, 4, 5, 6].filter((day) => weekdays.includes(day));
      return days.length > 0 ? { ok: true, cron: `${at} * * ${days}` } : refuse('weekdays');
    }
    case 'monthly': {
      const isDay = Number.isInteger(dayOfMonth) && dayOfMonth >= 1 && dayOfMonth <= 31;
      return isDay ? { ok: true, cron: `${at} ${dayOfMonth} * *` } : refuse('dayOfMonth');
    }
  }
}

/** In local time. */
export function buildOnceRunAt({ date, time }: OneTimeSchedule, now: Date): Once {
  const timeOfDay = parseTimeOfDay(time);
  if (!timeOfDay) return refuse('time');
  // Text of another form yields an empty array, so all three parts are undefined and the date is
  // refused.
  const [year, month, day] = /^(\d{4})-(\d{2})-(\d{2})$/.exec(date.trim())?.slice(1).map(Number) ?? [];
  if (year === undefined || month === undefined || day === undefined) return refuse('date');
  // Date counts months from 0.
  const moment = new Date(year, month - 1, day, timeOfDay.hour, timeOfDay.minute);
  // JavaScript turns 31 April into 1 May.
  const isReal = moment.getFullYear() === year && moment.getMonth() === month - 1 && moment.getDate() === day;
  if (!isReal) return refuse('date');
  // The moment must be later than now; an equal one is refused. toISOString converts the local
  // time to UTC.
  return moment > now ? { ok: true, run_at: moment.toISOString() } : refuse('past');
}

function parseTimeOfDay(text: string): { hour: number; minute: number } | undefined {
  // The defaults lie just out of range, so text that doesn't match fails the same test as "24:00"
  // or "9:60".
  const [hour = 24, minute = 60] = /^(\d{1,2}):(\d{2})$/.exec(text.trim())?.slice(1).map(Number) ?? [];
  return hour < 24 && minute < 60 ? { hour, minute } : undefined;
}

function refuse(error: ScheduleError): Refusal {
  return { ok: false, error };
}
