import { registerStreamPlugin } from '#renderer/features/chat/run/stream-plugins.ts';
import { queryClient } from '#renderer/shared/account/query-client.tsx';
import type { ScheduledJobListing } from '#shared/service-api/scheduled-jobs.ts';

/** Matches only the list of jobs. The runs of a job have keys that begin with this one. */
export const SCHEDULED_JOBS_QUERY_KEY = ['scheduled-jobs'];

export const SCHEDULED_RUNS_QUERY_KEY = (jobId: number | null) => [
  ...SCHEDULED_JOBS_QUERY_KEY,
  'runs',
  jobId ?? 'none',
];

export function invalidateScheduledJobs(): void {
  void queryClient.invalidateQueries({ queryKey: SCHEDULED_JOBS_QUERY_KEY, exact: true });
}

/** To be called after an answer in the chat, which may have scheduled a job. */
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

/** Reloads jobs and runs after a change of the language, since both contain texts of the service. */
export function refreshWording(): void {
  void queryClient.invalidateQueries({ queryKey: SCHEDULED_JOBS_QUERY_KEY });
}

/** Undefined if the job isn't loaded. */
export function projectIdOfJob(jobId: number): number | null {
  const listing = queryClient.getQueryData<ScheduledJobListing>(SCHEDULED_JOBS_QUERY_KEY);
  return listing?.jobs.find(({ id }) => id === jobId)?.project_id ?? null;
}
