import { registerStreamPlugin } from '#renderer/features/chat/run/stream-plugins.ts';
import { queryClient } from '#renderer/shared/account/query-client.tsx';
import type { ScheduledJobListing } from '#shared/service-api/scheduled-jobs.ts';

/** The list of jobs alone: the runs of each stand under keys that begin with it. */
export const SCHEDULED_JOBS_QUERY_KEY = ['scheduled-jobs'];

export const SCHEDULED_RUNS_QUERY_KEY = (jobId: number | null) => [
  ...SCHEDULED_JOBS_QUERY_KEY,
  'runs',
  jobId ?? 'none',
];

export function invalidateScheduledJobs(): void {
  void queryClient.invalidateQueries({ queryKey: SCHEDULED_JOBS_QUERY_KEY, exact: true });
}

/** An answer of the chat may have scheduled a task. */
export function refreshAfterAnswers(): () => void {
  return registerStreamPlugin({
    onRunStart() {},
    handleEvent: () => false,
    onRunFinally() {
      invalidateScheduledJobs();
      return { refetchConversationsType: 'active' };
    },
  });
}

export function invalidateScheduledRuns(jobId: number): void {
  void queryClient.invalidateQueries({ queryKey: SCHEDULED_RUNS_QUERY_KEY(jobId) });
}

/** Jobs and runs alike: the service words schedules and failures. */
export function refreshWording(): void {
  void queryClient.invalidateQueries({ queryKey: SCHEDULED_JOBS_QUERY_KEY });
}

/** As far as this page knows the job. */
export function projectIdOfJob(jobId: number): number | null {
  const listing = queryClient.getQueryData<ScheduledJobListing>(SCHEDULED_JOBS_QUERY_KEY);
  return listing?.jobs.find(({ id }) => id === jobId)?.project_id ?? null;
}
