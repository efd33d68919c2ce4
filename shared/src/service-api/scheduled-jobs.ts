import { z } from 'zod';

/** Tasks that the agent runs on a schedule for a project. */
export const ScheduledRunStatus = z.enum([
  'queued',
  'dispatching',
  'running',
  'completed',
  'failed',
  'missed',
  'skipped',
]);
export type ScheduledRunStatus = z.infer<typeof ScheduledRunStatus>;

export const ScheduledRun = z.object({
  id: z.number().int(),
  job_id: z.number().int(),
  job_title: z.string().nullable(),
  /** `queued`: waits until its conversation is free. */
  status: ScheduledRunStatus,
  trigger: z.enum(['manual', 'schedule']),
  conversation_id: z.number().int().nullable(),
  scheduled_for: z.string(),
  started_at: z.string().nullable(),
  finished_at: z.string().nullable(),
  seen_at: z.string().nullable(),
  /** Above 1 if the service was interrupted and started the run again. */
  attempt: z.number().int(),
  /** Error message for the user. */
  error: z.string().nullable(),
});
export type ScheduledRun = z.infer<typeof ScheduledRun>;

export const ScheduledJob = z.object({
  id: z.number().int(),
  title: z.string(),
  prompt: z.string(),
  status: z.enum(['active', 'paused', 'completed']),
  project_id: z.number().int(),
  schedule_text: z.string(),
  timezone: z.string(),
  next_run_at: z.string().nullable(),
  created_at: z.string(),
  created_via: z.enum(['chat', 'api']),
  latest_run: ScheduledRun.nullable(),
  unseen_runs: z.number().int(),
  consecutive_failures: z.number().int(),
  /** Each run continues this conversation; without it each run creates a new one. */
  source_conversation_id: z.number().int().nullable(),
});
export type ScheduledJob = z.infer<typeof ScheduledJob>;

export const ScheduledJobListing = z.object({ jobs: z.array(ScheduledJob) });
export type ScheduledJobListing = z.infer<typeof ScheduledJobListing>;

const Title = z.string().trim().min(1).max(80);
const Prompt = z.string().trim().min(1).max(20_000);

/** Either `cron` (five fields, in the time zone) or `run_at` (ISO 8601). */
export const CreateScheduledJobRequest = z.object({
  title: Title,
  prompt: Prompt,
  project_id: z.number().int(),
  timezone: z.string(),
  cron: z.string().optional(),
  run_at: z.string().optional(),
});
export type CreateScheduledJobRequest = z.infer<typeof CreateScheduledJobRequest>;

export const UpdateScheduledJobRequest = z.object({
  title: Title.optional(),
  prompt: Prompt.optional(),
  cron: z.string().optional(),
  run_at: z.string().optional(),
});
export type UpdateScheduledJobRequest = z.infer<typeof UpdateScheduledJobRequest>;

/** Newest first. */
export const ScheduledRunListing = z.object({ runs: z.array(ScheduledRun) });
export type ScheduledRunListing = z.infer<typeof ScheduledRunListing>;

/** Without `since`, the latest runs. */
export const ScheduledInboxQuery = z.object({
  since: z.string().optional(),
  limit: z.coerce.number().int().min(1).max(100).default(20),
});
export type ScheduledInboxQuery = z.input<typeof ScheduledInboxQuery>;

/** Finished runs, newest first. `unseen_count` includes runs that are not in the list. */
export const ScheduledInbox = z.object({
  runs: z.array(ScheduledRun),
  unseen_count: z.number().int(),
  now: z.string(),
});
export type ScheduledInbox = z.infer<typeof ScheduledInbox>;

export const SeenRunsRequest = z.object({ run_ids: z.array(z.number().int()) });
export type SeenRunsRequest = z.infer<typeof SeenRunsRequest>;

/** Returned in addition to `detail`. */
export const ScheduledJobsRefusal = z.object({
  error: z.enum([
    'SCHEDULED_JOBS_LIMIT',
    'SCHEDULE_INVALID',
    'SCHEDULED_JOB_NOT_FOUND',
    'HEADLESS_RUNS_UNAVAILABLE',
    'HEADLESS_RUN_START_FAILED',
  ]),
  /** Message for the user. */
  message: z.string().optional(),
  data: z.object({ limit: z.number().int().optional() }).optional(),
});
export type ScheduledJobsRefusal = z.infer<typeof ScheduledJobsRefusal>;
