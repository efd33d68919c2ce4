/*
 * Turns the states of jobs and runs into toned, translated labels. Each badge first narrows the
 * status to a key of its tone table, with `unknown` as the fallback, and takes both tone and text
 * from that key, so the two always match.
 */
import { useTranslation } from 'react-i18next';
import { StateLabel } from '#renderer/shared/components/feedback/state-label.tsx';
import { Spinner } from '#renderer/shared/components/icons/spinner.tsx';
import type { ScheduledJob, ScheduledRunStatus } from '#shared/service-api/scheduled-jobs.ts';
import { isRunInProgress } from './access/run-status.ts';

const jobTones = { active: 'good', paused: 'neutral', completed: 'busy', unknown: 'neutral' } as const;

/**
 * Each key is also the end of a translation key under `runStatus.`, so a new entry needs a text as
 * well.
 */
const runTones = {
  queued: 'neutral',
  dispatching: 'busy',
  running: 'busy',
  completed: 'good',
  failed: 'bad',
  missed: 'late',
  skipped: 'late',
  unknown: 'neutral',
} as const;

export function ScheduledJobStatusBadge({ status }: Pick<ScheduledJob, 'status'>) {
  const { t } = useTranslation('scheduledJobs');
  const known = status in jobTones ? status : 'unknown';
  return (
    <StateLabel tone={jobTones[known]} data-ui="scheduled-job.status-badge">
      {t(`status.${known}`)}
    </StateLabel>
  );
}

export function ScheduledRunStatusBadge({ status }: { status: ScheduledRunStatus }) {
  const { t } = useTranslation('scheduledJobs');
  // Tone and text use the narrowed key, while the spinner depends on the status as received. A
  // queued run never gets one.
  const known = knownRunStatus(status);
  return (
    <StateLabel tone={runTones[known]} data-ui="scheduled-job-run.status-badge">
      {status !== 'queued' && isRunInProgress({ status }) && <Spinner size={10} />}
      {t(`runStatus.${known}`)}
    </StateLabel>
  );
}

/** A newer service may send states that this version doesn't know. */
export function knownRunStatus(status: ScheduledRunStatus): keyof typeof runTones {
  // A state such as 'cancelled' is not in the table, so it becomes 'unknown' and gets the neutral
  // tone.
  return status in runTones ? status : 'unknown';
}
