/*
 * Returns the jobs in a new array, ordered by next run, creation or title, and leaves the given
 * one unchanged.
 */
import type { ScheduledJob } from '#shared/service-api/scheduled-jobs.ts';
import { parseServerTime } from '../access/parse-server-time.ts';

export type ScheduledJobSort = 'nextRun' | 'recent' | 'title';

export function sortScheduledJobs(
  jobs: readonly ScheduledJob[],
  sort: ScheduledJobSort,
  locale: string,
): ScheduledJob[] {
  // The collator's compare is bound to it, so it can be taken out and called alone.
  const { compare } = new Intl.Collator(locale);
  const byTitle = (a: ScheduledJob, b: ScheduledJob) => compare(a.title, b.title);
  switch (sort) {
    case 'nextRun':
      // Infinity - Infinity is NaN, so jobs without a next run are sorted by title, too.
      return jobs.toSorted((a, b) => nextRunOf(a) - nextRunOf(b) || byTitle(a, b));
    case 'recent':
      return jobs.toSorted((a, b) => creationOf(b) - creationOf(a));
    case 'title':
      return jobs.toSorted(byTitle);
  }
}

/**
 * A job without a next run goes last.
 */
const nextRunOf = (job: ScheduledJob) =>
  parseServerTime(job.next_run_at)?.getTime() ?? Number.POSITIVE_INFINITY;
/**
 * Newest come first, so 0 puts unknown creation times last.
 */
const creationOf = (job: ScheduledJob) => parseServerTime(job.created_at)?.getTime() ?? 0;
