/*
 * Connects the scheduled job calls to React Query: two hooks read jobs and runs, and the others
 * change something and then mark the affected cache entries as stale. The changes write nothing
 * into the cache themselves, so the new state comes from a reload. Deleting a job and marking runs
 * as seen also read the inbox again, which updates the unseen count.
 */
import { useMutation, useQuery } from '@tanstack/react-query';
import { afterTrouble } from '#renderer/shared/account/query-client.tsx';
import type { UpdateScheduledJobRequest } from '#shared/service-api/scheduled-jobs.ts';
import { isRunInProgress } from './run-status.ts';
import { pollScheduledInboxNow } from './scheduled-inbox.ts';
import { scheduledJobsApi } from './scheduled-jobs-api.ts';
import {
  invalidateScheduledJobs,
  invalidateScheduledRuns,
  SCHEDULED_JOBS_QUERY_KEY,
  SCHEDULED_RUNS_QUERY_KEY,
} from './scheduled-jobs-cache.ts';

const FRESH_MS = 30_000;

/** How often to reload while a run is on view. */
const RUNNING_INTERVAL_MS = 2000;

export function useScheduledJobs() {
  return useQuery({
    queryKey: SCHEDULED_JOBS_QUERY_KEY,
    queryFn: ({ signal }) => scheduledJobsApi.listJobs(signal),
    // Applied on reading only. The cache keeps the whole listing, which projectIdOfJob reads under
    // the same key.
    select: ({ jobs }) => jobs,
    staleTime: FRESH_MS,
  });
}

export function useScheduledJobRuns({ jobId }: { jobId: number }) {
  return useQuery({
    queryKey: SCHEDULED_RUNS_QUERY_KEY(jobId),
    queryFn: ({ signal }) => scheduledJobsApi.listJobRuns(jobId, signal),
    select: ({ runs }) => runs,
    staleTime: 0,
    // The query state holds the answer before select, hence data.runs. Once no loaded run is in
    // progress, afterTrouble decides about further reloads.
    refetchInterval: (query) =>
      query.state.data?.runs.some(isRunInProgress) ? RUNNING_INTERVAL_MS : afterTrouble(query),
  });
}

export function useCreateScheduledJob() {
  return useMutation({ mutationFn: scheduledJobsApi.createJob, onSuccess: invalidateScheduledJobs });
}

export function useUpdateScheduledJob() {
  return useMutation({
    mutationFn: ({ jobId, body }: { jobId: number; body: UpdateScheduledJobRequest }) =>
      scheduledJobsApi.updateJob(jobId, body),
    onSuccess: (_answer, { jobId }) => refreshJob(jobId),
  });
}

export function useDeleteScheduledJob() {
  return useMutation({ mutationFn: scheduledJobsApi.deleteJob, onSuccess: refreshWithInbox });
}

export function usePauseScheduledJob() {
  return useMutation({ mutationFn: scheduledJobsApi.pauseJob, onSuccess: ({ id }) => refreshJob(id) });
}

export function useResumeScheduledJob() {
  return useMutation({ mutationFn: scheduledJobsApi.resumeJob, onSuccess: ({ id }) => refreshJob(id) });
}

export function useRunScheduledJobNow() {
  return useMutation({
    mutationFn: scheduledJobsApi.runJobNow,
    // The answer is a run, so its id would be the wrong key here; job_id names the job.
    onSuccess: ({ job_id }) => refreshJob(job_id),
  });
}

export function useMarkScheduledRunsSeen() {
  return useMutation({ mutationFn: scheduledJobsApi.markRunsSeen, onSuccess: refreshWithInbox });
}

function refreshJob(jobId: number): void {
  // This call matches the key of the list exactly, so the runs need the second call.
  invalidateScheduledJobs();
  invalidateScheduledRuns(jobId);
}

function refreshWithInbox(): void {
  invalidateScheduledJobs();
  // Waits for a poll that is already running and then starts another, since the first may have
  // read the state before the change.
  void pollScheduledInboxNow();
}
