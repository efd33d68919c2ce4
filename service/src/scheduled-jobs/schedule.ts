import { Cron } from 'croner';

/** Either `cron`, read in the time zone, or `run_at`, one moment. */
export interface Schedule {
  cron: string | null;
  run_at: string | null;
  timezone: string;
}

/** A time may be this old, since the selected minute may have begun when the request arrives. */
const TOLERANCE_MS = 60_000;

/** The first run of a new schedule; undefined if the schedule is invalid or never runs. */
export function firstRun(schedule: Schedule, now: Date): Date | undefined {
  const { cron, run_at, timezone } = schedule;
  if (!isTimezone(timezone) || (cron === null) === (run_at === null)) return undefined;
  if (cron !== null) return followingRun(schedule, now);
  const moment = new Date(run_at ?? '');
  return moment.getTime() > now.getTime() - TOLERANCE_MS ? moment : undefined;
}

/** The next run after the given time; undefined for a job that runs once. */
export function followingRun({ cron, timezone }: Schedule, after: Date): Date | undefined {
  if (cron === null) return undefined;
  try {
    return new Cron(cron, { timezone, mode: '5-part', paused: true }).nextRun(after) ?? undefined;
  } catch {
    return undefined;
  }
}

function isTimezone(name: string): boolean {
  try {
    new Intl.DateTimeFormat('en', { timeZone: name });
    return true;
  } catch {
    return false;
  }
}
