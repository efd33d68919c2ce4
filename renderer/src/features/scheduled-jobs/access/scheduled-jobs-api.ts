import i18next from 'i18next';
import { rendererApiClient } from '#renderer/shared/account/api-client.ts';
import type {
  CreateScheduledJobRequest,
  ScheduledInbox,
  ScheduledJob,
  ScheduledJobListing,
  ScheduledRun,
  ScheduledRunListing,
  UpdateScheduledJobRequest,
} from '#shared/service-api/scheduled-jobs.ts';

const PATH = '/core/scheduled-jobs';

/** The number of runs to load. It is enough, since the inbox is read often. */
const INBOX_LIMIT = 20;

/** The service writes the texts for schedules and failures, so it needs the language. */
const options = (searchParams?: Record<string, unknown>, signal?: AbortSignal) => ({
  searchParams: { language: i18next.language, ...searchParams },
  signal,
});

export const scheduledJobsApi = {
  listJobs: (signal?: AbortSignal) => rendererApiClient.get<ScheduledJobListing>(PATH, options({}, signal)),
  createJob: (body: CreateScheduledJobRequest) => rendererApiClient.post<ScheduledJob>(PATH, body, options()),
  updateJob: (jobId: number, body: UpdateScheduledJobRequest) =>
    rendererApiClient.patch<ScheduledJob>(`${PATH}/${jobId}`, body, options()),
  deleteJob: (jobId: number) => rendererApiClient.delete(`${PATH}/${jobId}`, options()),
  pauseJob: (jobId: number) => rendererApiClient.post<ScheduledJob>(`${PATH}/${jobId}/pause`, {}, options()),
  resumeJob: (jobId: number) =>
    rendererApiClient.post<ScheduledJob>(`${PATH}/${jobId}/resume`, {}, options()),
  runJobNow: (jobId: number) => rendererApiClient.post<ScheduledRun>(`${PATH}/${jobId}/run`, {}, options()),
  listJobRuns: (jobId: number, signal?: AbortSignal) =>
    rendererApiClient.get<ScheduledRunListing>(`${PATH}/${jobId}/runs`, options({}, signal)),

  /** The runs of all jobs that finished after the given time. */
  getInbox: (since: string | null) =>
    rendererApiClient.get<ScheduledInbox>(
      `${PATH}/inbox`,
      options({ ...(since !== null && { since }), limit: INBOX_LIMIT }),
    ),
  listRecentRuns: () => rendererApiClient.get<ScheduledRunListing>(`${PATH}/runs`, options()),
  markRunsSeen: (runIds: readonly number[]) =>
    rendererApiClient.post(`${PATH}/runs/seen`, { run_ids: runIds }, options()),
};
