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

/** The latest runs are enough: whoever looks for them looks often. */
const INBOX_LIMIT = 20;

/** The service words schedules and failures itself. */
const inLanguage = () => ({ searchParams: { language: i18next.language } });

export const scheduledJobsApi = {
  listJobs: (signal?: AbortSignal) =>
    rendererApiClient.get<ScheduledJobListing>(PATH, { ...inLanguage(), signal }),
  createJob: (body: CreateScheduledJobRequest) =>
    rendererApiClient.post<ScheduledJob>(PATH, body, inLanguage()),
  updateJob: (jobId: number, body: UpdateScheduledJobRequest) =>
    rendererApiClient.patch<ScheduledJob>(`${PATH}/${jobId}`, body, inLanguage()),
  deleteJob: (jobId: number) => rendererApiClient.delete(`${PATH}/${jobId}`),
  pauseJob: (jobId: number) => rendererApiClient.post<ScheduledJob>(`${PATH}/${jobId}/pause`, {}),
  resumeJob: (jobId: number) => rendererApiClient.post<ScheduledJob>(`${PATH}/${jobId}/resume`, {}),
  runJobNow: (jobId: number) =>
    rendererApiClient.post<ScheduledRun>(`${PATH}/${jobId}/run`, {}, inLanguage()),
  listJobRuns: (jobId: number, signal?: AbortSignal) =>
    rendererApiClient.get<ScheduledRunListing>(`${PATH}/${jobId}/runs`, { ...inLanguage(), signal }),

  /** The runs that have ended since, of all jobs. */
  getInbox: (since: string | null) =>
    rendererApiClient.get<ScheduledInbox>(`${PATH}/inbox`, {
      searchParams: { ...(since !== null && { since }), limit: INBOX_LIMIT },
    }),
  listRecentRuns: () => rendererApiClient.get<ScheduledRunListing>(`${PATH}/runs`),
  markRunsSeen: (runIds: readonly number[]) =>
    rendererApiClient.post(`${PATH}/runs/seen`, { run_ids: runIds }),
};
