/*
 * Shows one scheduled job with its buttons, its fields, its prompt and its past runs. The job
 * comes from the parent and changes go back through the given actions, while the runs are loaded
 * here by the id of the job. Job supplies one function for opening conversations, which both the
 * fields and the run rows use. As a side effect of being on view, finished runs are reported to
 * the service as seen.
 */
import { ArrowLeft, Pause, Pencil, Play, StepForward } from 'lucide-react';
import { type ReactNode, useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { hasFailed } from '#renderer/shared/account/query-client.tsx';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import type { ScheduledJob, ScheduledRun } from '#shared/service-api/scheduled-jobs.ts';
import { formatScheduleTime } from '../access/format-schedule-time.ts';
import { openConversationTarget } from '../access/open-conversation-target.ts';
import { isFinishedRunStatus } from '../access/run-status.ts';
import { useMarkScheduledRunsSeen, useScheduledJobRuns } from '../access/scheduled-jobs-queries.ts';
import { LoadFailed } from '../load-failed.tsx';
import { ScheduledJobStatusBadge, ScheduledRunStatusBadge } from '../status-badges.tsx';
import type { ScheduledJobActions } from '../use-scheduled-job-actions.tsx';
import styles from './scheduled-job-detail.module.css';
import { ScheduledRunRow } from './scheduled-run-row.tsx';

interface ScheduledJobDetailProps {
  /** Null if the job has been deleted. */
  job: ScheduledJob | null;
  actions: ScheduledJobActions;
  /**
   * Disables running, pausing and resuming. Editing and deleting stay available.
   */
  busy: boolean;
  onBack: () => void;
}

/**
 * The back button is outside the check for a job, so the user can also leave the view of a deleted
 * one.
 */
export function ScheduledJobDetail({ job, actions, busy, onBack }: ScheduledJobDetailProps) {
  const { t } = useTranslation('scheduledJobs');
  return (
    <article data-ui="scheduled-job-detail.root" data-job-id={job?.id}>
      <Button
        variant="ghost"
        size="small"
        className={styles.back}
        data-ui="scheduled-job-detail.back-button"
        onClick={onBack}
      >
        <ArrowLeft size={16} aria-hidden="true" />
        {t('actions.back')}
      </Button>
      {job ? <Job {...{ job, actions, busy }} /> : <p>{t('detail.notFound')}</p>}
    </article>
  );
}

/**
 * Rendered only with a job, so no runs are requested for one that is gone.
 */
function Job({ job, actions, busy }: { job: ScheduledJob; actions: ScheduledJobActions; busy: boolean }) {
  const { t } = useTranslation('scheduledJobs');
  // Used for the source conversation and for the results of runs. Both are opened with the project
  // of the job, and a false result of openConversationTarget becomes an error toast.
  const openConversation = (conversationId: number) => {
    // The service numbers its conversations, while the target takes the id as a string.
    const target = { conversationId: String(conversationId), projectId: job.project_id };
    if (!openConversationTarget(target)) toast.error(t('errors.otherProject'));
  };
  return (
    <>
      <header className={styles.name}>
        <h1 data-ui="scheduled-job-detail.title">{job.title}</h1>
        <ScheduledJobStatusBadge status={job.status} />
        {job.consecutive_failures > 0 && (
          <span className={styles.failures}>
            {t('detail.consecutiveFailures', { count: job.consecutive_failures })}
          </span>
        )}
      </header>
      <JobButtons {...{ job, actions, busy }} />
      <JobFields job={job} onOpenConversation={openConversation} />
      <h2>{t('detail.prompt')}</h2>
      <p className={styles.prompt} data-ui="scheduled-job-detail.prompt">
        {job.prompt}
      </p>
      <h2>{t('detail.runs')}</h2>
      <RunHistory jobId={job.id} onOpenConversation={openConversation} />
    </>
  );
}

/**
 * A completed job gets no button for pausing, but it can still be run, edited and deleted.
 */
function JobButtons({
  job,
  actions,
  busy,
}: {
  job: ScheduledJob;
  actions: ScheduledJobActions;
  busy: boolean;
}) {
  const { t } = useTranslation('scheduledJobs');
  // Decides icon and label of the toggle. A status other than 'paused' offers pausing, except
  // 'completed', which hides the button.
  const isPaused = job.status === 'paused';
  return (
    <div className={styles.buttons}>
      <Button
        size="small"
        disabled={busy}
        data-ui="scheduled-job-detail.run-now-button"
        onClick={() => actions.runNow(job)}
      >
        <Play size={16} aria-hidden="true" />
        {t('actions.runNow')}
      </Button>
      {job.status !== 'completed' && (
        <Button
          size="small"
          disabled={busy}
          data-ui="scheduled-job-detail.toggle-pause-button"
          onClick={() => actions.togglePause(job)}
        >
          {isPaused ? <StepForward size={16} aria-hidden="true" /> : <Pause size={16} aria-hidden="true" />}
          {t(isPaused ? 'actions.resume' : 'actions.pause')}
        </Button>
      )}
      <Button size="small" data-ui="scheduled-job-detail.edit-button" onClick={() => actions.edit(job)}>
        <Pencil size={16} aria-hidden="true" />
        {t('actions.edit')}
      </Button>
      <Button
        size="small"
        variant="ghost"
        className={styles.delete}
        data-ui="scheduled-job-detail.delete-button"
        onClick={() => actions.remove(job)}
      >
        {t('actions.delete')}
      </Button>
    </div>
  );
}

interface JobFieldsProps {
  job: ScheduledJob;
  onOpenConversation: (conversationId: number) => void;
}

function JobFields({ job, onOpenConversation }: JobFieldsProps) {
  const { t, i18n } = useTranslation('scheduledJobs');
  // A falsy result means that there is no time to show: the next run then reads as none, and the
  // creation line drops that part together with its separator.
  const timeOf = (time: string | null) => formatScheduleTime(time, i18n.language);
  // The time beside the last run is that of the furthest stage it has reached: the finish, else
  // the start, else the planned time. A run that has started but not finished therefore shows its
  // start. A null source means that results go to a new conversation, so there is nothing to link
  // to.
  const { latest_run: run, source_conversation_id: source } = job;
  // Any origin other than 'chat' is worded as the API.
  const createdVia = t(job.created_via === 'chat' ? 'createdVia.chat' : 'createdVia.api');
  return (
    <dl className={styles.fields}>
      <Field name="schedule">{job.schedule_text}</Field>
      <Field name="timezone">{job.timezone}</Field>
      <Field name="nextRun">{timeOf(job.next_run_at) || t('detail.none')}</Field>
      <Field name="lastRun">
        {run ? (
          <>
            <ScheduledRunStatusBadge status={run.status} />{' '}
            {timeOf(run.finished_at ?? run.started_at ?? run.scheduled_for)}
          </>
        ) : (
          t('detail.none')
        )}
      </Field>
      <Field name="created">{[createdVia, timeOf(job.created_at)].filter(Boolean).join(' · ')}</Field>
      <Field name="resultTarget">
        {source === null ? (
          t('detail.resultTargetNew')
        ) : (
          <button
            type="button"
            className={styles.link}
            data-ui="scheduled-job-detail.open-source-conversation"
            onClick={() => onOpenConversation(source)}
          >
            {t('detail.resultTargetSource')}
          </button>
        )}
      </Field>
    </dl>
  );
}

/**
 * The keys name the translations and the values end the data-ui attributes: nextRun reads its
 * label from detail.nextRun and is marked scheduled-job-detail.next-run. A new field needs an
 * entry here and a text under detail.
 */
const fieldNames = {
  schedule: 'schedule',
  timezone: 'timezone',
  nextRun: 'next-run',
  lastRun: 'last-run',
  created: 'created',
  resultTarget: 'result-target',
} as const;

function Field({ name, children }: { name: keyof typeof fieldNames; children: ReactNode }) {
  const { t } = useTranslation('scheduledJobs');
  return (
    <div>
      <dt>{t(`detail.${name}`)}</dt>
      <dd data-ui={`scheduled-job-detail.${fieldNames[name]}`}>{children}</dd>
    </div>
  );
}

interface RunHistoryProps {
  jobId: number;
  onOpenConversation: (conversationId: number) => void;
}

/**
 * Shows one of four states, tested in this order: failed, loading, empty, list.
 */
function RunHistory({ jobId, onOpenConversation }: RunHistoryProps) {
  const { t } = useTranslation('scheduledJobs');
  const query = useScheduledJobRuns({ jobId });
  const { data: runs, refetch } = query;
  // Stands before the early returns because React needs the same hooks on every render. It accepts
  // undefined while the runs are loading.
  useMarkedAsSeen(runs);
  // Tested before the missing data, since a first load that failed has no runs either and would
  // show the placeholders instead of the retry button.
  if (hasFailed(query))
    return <LoadFailed text={t('detail.runsLoadFailed')} onRetry={() => void refetch()} />;
  if (!runs)
    return (
      <div className={styles.placeholders} aria-busy="true">
        <span />
        <span />
      </div>
    );
  if (runs.length === 0) return <p className={styles.noRuns}>{t('detail.runsEmpty')}</p>;
  return (
    <ul data-ui="scheduled-job-detail.run-list">
      {runs.map((run) => (
        <ScheduledRunRow key={run.id} run={run} onOpenConversation={onOpenConversation} />
      ))}
    </ul>
  );
}

/** Marks the results of a job as seen while it is open. */
function useMarkedAsSeen(runs: readonly ScheduledRun[] | undefined): void {
  // React Query keeps mutate the same between renders, so the effect below runs again only when
  // the runs change.
  const { mutate: markRunsSeen } = useMarkScheduledRunsSeen();
  // Ids already reported from this view. Success does not reload the runs, so they may keep a null
  // seen_at for a while, and without this set the next change of the list would report them again.
  // A ref is enough, as nothing on screen depends on it.
  const sentIds = useRef(new Set<number>());
  useEffect(() => {
    // Unfinished runs are left for later. With run 7 finished and run 8 in progress, only 7 is
    // sent; when a reload shows 8 as finished, the effect sends 8 alone.
    const unseen = (runs ?? []).filter(
      ({ id, status, seen_at }) =>
        seen_at === null && isFinishedRunStatus(status) && !sentIds.current.has(id),
    );
    // Without this, an empty request would go out, followed by a reload of the jobs and the inbox.
    if (unseen.length === 0) return;
    // Recorded before the request, so a reload of the runs in the meantime doesn't send them
    // twice.
    for (const { id } of unseen) sentIds.current.add(id);
    markRunsSeen(unseen.map(({ id }) => id));
  }, [runs, markRunsSeen]);
}
