/*
 * Lets a signed-in account create, list, change, pause, resume, delete and run its scheduled jobs,
 * and read the runs they left behind. The handlers check that the job or project belongs to the
 * account, then hand the work to the stores or the scheduler and answer with what is stored
 * afterwards. A new time is written as the job's next run, after which the scheduler is refreshed.
 * Refusals carry a code for programs and a sentence in the user's language.
 */
import { type Context, Hono } from 'hono';
import { HTTPException } from 'hono/http-exception';
import type { ContentfulStatusCode } from 'hono/utils/http-status';
import { type LanguageCode, normalizeLanguage } from '#shared/i18n/language.ts';
import { areaLog } from '#shared/log/area-log.ts';
import {
  CreateScheduledJobRequest,
  ScheduledInbox,
  ScheduledInboxQuery,
  ScheduledJob,
  ScheduledJobListing,
  type ScheduledJobsRefusal,
  ScheduledRun,
  ScheduledRunListing,
  SeenRunsRequest,
  UpdateScheduledJobRequest,
} from '#shared/service-api/scheduled-jobs.ts';
import type { AccountStore } from '../accounts/account-store.ts';
import type { Sessions } from '../accounts/sessions.ts';
import { type SignedIn, signedIn } from '../accounts/signed-in.ts';
import { reply, replyEmpty } from '../http/reply.ts';
import { idParam, readBody, readQuery } from '../http/requests.ts';
import type { ProjectStore } from '../projects/project-store.ts';
import type { JobStore, StoredJob } from './job-store.ts';
import type { RunStore, StoredRun } from './run-store.ts';
import { firstRun, followingRun } from './schedule.ts';
import { scheduleText } from './schedule-text.ts';
import { MAX_JOBS, type Scheduler } from './scheduler.ts';
import { scheduledJobTexts } from './texts.ts';

const log = areaLog('SCHEDULED_JOBS');

interface Needs {
  sessions: Sessions;
  accounts: AccountStore;
  projects: ProjectStore;
  jobs: JobStore;
  scheduledRuns: RunStore;
  scheduler: Scheduler;
}

export function scheduledJobRoutes(needs: Needs) {
  const { sessions, accounts, projects, jobs, scheduledRuns, scheduler } = needs;

  // The query parameter wins over the language stored with the account.
  function languageOf(c: Context<SignedIn>): LanguageCode {
    return normalizeLanguage(c.req.query('language') ?? accounts.byId(c.var.accountId)?.language);
  }

  /** Throws "not found" for jobs of other accounts. */
  function ownJob(c: Context<SignedIn>): StoredJob {
    // An unknown id leaves `job` undefined, which fails the comparison too. A job that doesn't
    // exist and one of another account therefore get the same 404, and the answer doesn't tell
    // which ids are taken.
    const job = jobs.byId(idParam(c, 'job'));
    if (job?.account_id !== c.var.accountId) throw refusal('SCHEDULED_JOB_NOT_FOUND', languageOf(c));
    return job;
  }

  // The database holds only a key, 'failed' or 'canceled'. It becomes a sentence on reading, so
  // the same run can be shown in another language later; null stays null.
  function runAnswer(run: StoredRun, language: LanguageCode): ScheduledRun {
    return { ...run, error: run.error && scheduledJobTexts[language][run.error] };
  }

  // Adds to the stored row what is worked out on each reading. Runs come newest first, so the
  // first one is the latest, and a job that hasn't run yet has null there. Each job costs two more
  // queries.
  function jobAnswer(job: StoredJob, language: LanguageCode): ScheduledJob {
    const [latest] = scheduledRuns.ofJob(job.id);
    return {
      ...job,
      ...scheduledRuns.counts(job.id),
      schedule_text: scheduleText(job, language),
      latest_run: latest ? runAnswer(latest, language) : null,
    };
  }

  const replyRuns = (c: Context<SignedIn>, runs: StoredRun[]) =>
    reply(c, ScheduledRunListing, { runs: runs.map((run) => runAnswer(run, languageOf(c))) });

  // Reads the job again, so that the answer shows the status and next run as stored. The id must
  // be that of an existing job, since the cast hides an undefined one.
  const replyJob = (c: Context<SignedIn>, id: number) =>
    reply(c, ScheduledJob, jobAnswer(jobs.byId(id) as StoredJob, languageOf(c)));

  // Each route names signedIn itself, because its handler relies on the account id in the context.
  return new Hono()
    .get('/core/scheduled-jobs', signedIn(sessions), (c) => {
      const language = languageOf(c);
      const own = jobs.ofAccount(c.var.accountId);
      return reply(c, ScheduledJobListing, { jobs: own.map((job) => jobAnswer(job, language)) });
    })

    .post('/core/scheduled-jobs', signedIn(sessions), async (c) => {
      const { accountId } = c.var;
      // A schedule has null for the one of the two it doesn't use, and firstRun refuses both or
      // neither, so a field that was left out becomes null.
      const { cron = null, run_at = null, ...request } = await readBody(c, CreateScheduledJobRequest);
      projects.assertOwn(accountId, request.project_id);
      const job = scheduler.add({
        ...request,
        cron,
        run_at,
        account_id: accountId,
        created_via: 'api',
        source_conversation_id: null,
      });
      // The scheduler answers with a code instead of a job when it refuses. Only the limit has a
      // number to send along.
      if (typeof job === 'string') {
        throw refusal(job, languageOf(c), job === 'SCHEDULED_JOBS_LIMIT' ? { limit: MAX_JOBS } : undefined);
      }
      return replyJob(c, job.id);
    })

    .get('/core/scheduled-jobs/inbox', signedIn(sessions), (c) => {
      const { accountId } = c.var;
      const { since = '', limit } = readQuery(c, ScheduledInboxQuery);
      // A missing date parses to NaN, which becomes 0, so the list then starts in 1970. Converting
      // back to ISO brings a date with an offset into the UTC form of the stored times, which the
      // database compares as text.
      const from = Date.parse(since) || 0;
      const runs = scheduledRuns.finished(accountId, new Date(from).toISOString(), limit);
      // A client can send the service's `now` as its next `since`, without depending on its own
      // clock. The unseen count covers the whole account, not just the runs listed here.
      return reply(c, ScheduledInbox, {
        runs: runs.map((run) => runAnswer(run, languageOf(c))),
        unseen_count: scheduledRuns.countUnseen(accountId),
        now: new Date().toISOString(),
      });
    })

    .get('/core/scheduled-jobs/runs', signedIn(sessions), (c) =>
      replyRuns(c, scheduledRuns.ofAccount(c.var.accountId)),
    )

    .post('/core/scheduled-jobs/runs/seen', signedIn(sessions), async (c) => {
      scheduledRuns.markSeen(c.var.accountId, (await readBody(c, SeenRunsRequest)).run_ids);
      return replyEmpty(c);
    })

    .patch('/core/scheduled-jobs/:job', signedIn(sessions), async (c) => {
      const job = ownJob(c);
      // Title and prompt fall back to the stored ones. The schedule gets no default here, so that
      // undefined still means that none was sent.
      const {
        title = job.title,
        prompt = job.prompt,
        cron,
        run_at,
      } = await readBody(c, UpdateScheduledJobRequest);
      // Either field replaces the whole schedule: `run_at` alone turns a repeating job into a
      // single one, because `cron` becomes null.
      const isMoved = cron !== undefined || run_at !== undefined;
      const schedule = isMoved ? { cron: cron ?? null, run_at: run_at ?? null } : job;
      // False if the schedule wasn't touched, undefined if it is invalid. This is settled before
      // anything is written, so a refused request leaves the job as it was.
      const first = isMoved && firstRun({ ...schedule, timezone: job.timezone }, new Date());
      if (isMoved && !first) throw refusal('SCHEDULE_INVALID', languageOf(c));
      jobs.change(job.id, { title, prompt, cron: schedule.cron, run_at: schedule.run_at });
      // A paused job only gets the new schedule, and resuming works out its time. A completed one
      // becomes active again through plan().
      if (first && job.status !== 'paused') jobs.plan(job.id, first);
      scheduler.refresh();
      return replyJob(c, job.id);
    })

    .delete('/core/scheduled-jobs/:job', signedIn(sessions), (c) => {
      jobs.delete(ownJob(c).id);
      return replyEmpty(c);
    })

    .post('/core/scheduled-jobs/:job/pause', signedIn(sessions), (c) => {
      const { id } = ownJob(c);
      // Leaves a completed job alone; the answer then shows its unchanged status.
      jobs.pause(id);
      return replyJob(c, id);
    })

    .post('/core/scheduled-jobs/:job/resume', signedIn(sessions), (c) => {
      const job = ownJob(c);
      if (job.status === 'paused') {
        // A single job gets its own moment back, even if that has passed meanwhile. A repeating
        // one goes on with its first turn from now, so turns that fell into the pause are dropped.
        jobs.plan(job.id, job.run_at ? new Date(job.run_at) : followingRun(job, new Date()));
        scheduler.refresh();
      }
      return replyJob(c, job.id);
    })

    .post('/core/scheduled-jobs/:job/run', signedIn(sessions), (c) => {
      const job = ownJob(c);
      try {
        // Answers without waiting for the result, which clients find in the lists of runs later.
        return reply(c, ScheduledRun, runAnswer(scheduler.runNow(job), languageOf(c)));
      } catch (error) {
        log.error('A scheduled job could not be run:', error);
        throw refusal('HEADLESS_RUN_START_FAILED', languageOf(c));
      }
    })

    .get('/core/scheduled-jobs/:job/runs', signedIn(sessions), (c) =>
      replyRuns(c, scheduledRuns.ofJob(ownJob(c).id)),
    );
}

type Code = ScheduledJobsRefusal['error'];

/**
 * The status and the key of the text for each code. `satisfies` checks the codes against the
 * shared type, while `as const` keeps the keys narrow enough to look up a text with them.
 */
const kinds = {
  SCHEDULED_JOBS_LIMIT: { status: 409, text: 'limit' },
  SCHEDULE_INVALID: { status: 422, text: 'scheduleInvalid' },
  SCHEDULED_JOB_NOT_FOUND: { status: 404, text: 'notFound' },
  HEADLESS_RUN_START_FAILED: { status: 503, text: 'startFailed' },
} as const satisfies Partial<
  Record<
    Code,
    { status: ContentfulStatusCode; text: 'limit' | 'scheduleInvalid' | 'notFound' | 'startFailed' }
  >
>;

/** Errors of scheduled jobs. Clients recognise them by their codes. */
function refusal(
  error: keyof typeof kinds,
  language: LanguageCode,
  data?: ScheduledJobsRefusal['data'],
): HTTPException {
  const { status, text } = kinds[error];
  const message = scheduledJobTexts[language][text];
  // `data` disappears from the JSON when it is undefined. The response is built here because the
  // exception by itself would send only its message as plain text.
  const body = { detail: message, error, message, data };
  return new HTTPException(status, { message, res: Response.json(body, { status }) });
}
