/*
 * Shows one scheduled job as a card with its title, a preview of its prompt, its status, schedule
 * and runs, and a menu of actions. The card keeps no state: opening goes to onOpen, and the menu
 * calls the given actions with the job. The busy flag marks the card for assistive technology and
 * blocks the menu items that run, pause or resume the job.
 */
import { useTranslation } from 'react-i18next';
import { MoreMenu } from '#renderer/shared/components/menu/more-menu.tsx';
import { Tooltip } from '#renderer/shared/components/popover/tooltip.tsx';
import type { ScheduledJob } from '#shared/service-api/scheduled-jobs.ts';
import { formatScheduleTime } from '../access/format-schedule-time.ts';
import { knownRunStatus, ScheduledJobStatusBadge } from '../status-badges.tsx';
import type { ScheduledJobActions } from '../use-scheduled-job-actions.tsx';
import styles from './scheduled-job-card.module.css';

/**
 * Counted in code points, without the ellipsis that is added after a cut.
 */
const LONGEST_PREVIEW = 240;

interface ScheduledJobCardProps {
  job: ScheduledJob;
  actions: ScheduledJobActions;
  busy: boolean;
  onOpen: () => void;
}

export function ScheduledJobCard({ job, actions, busy, onOpen }: ScheduledJobCardProps) {
  const { t, i18n } = useTranslation('scheduledJobs');
  const nextRun = formatScheduleTime(job.next_run_at, i18n.language);
  // Compared with the title below, so a prompt ' Call\nAnn' under the title 'Call Ann' is not
  // shown a second time.
  const preview = promptPreview(job.prompt);
  return (
    <article
      className={styles.card}
      data-ui="scheduled-job-card.root"
      data-job-id={job.id}
      aria-busy={busy || undefined}
    >
      <header className={styles.head}>
        {job.unseen_runs > 0 && <UnseenDot count={job.unseen_runs} />}
        <h2 className={styles.title}>
          <button type="button" className={styles.open} data-ui="scheduled-job-card.title" onClick={onOpen}>
            {job.title}
          </button>
        </h2>
        <JobMenu {...{ job, actions, busy }} />
      </header>
      {/* Short requests are their own title. */}
      {preview !== job.title && (
        <p className={styles.prompt} data-ui="scheduled-job-card.prompt">
          {preview}
        </p>
      )}
      <ul className={styles.facts} data-ui="scheduled-job-card.status-line">
        <li>
          <ScheduledJobStatusBadge status={job.status} />
        </li>
        <li>{job.schedule_text}</li>
        <li data-ui="scheduled-job-card.next-run">
          {nextRun ? t('card.nextRun', { time: nextRun }) : t('card.noNextRun')}
        </li>
        {job.latest_run && <LastRun run={job.latest_run} />}
      </ul>
    </article>
  );
}

function UnseenDot({ count }: { count: number }) {
  const { t } = useTranslation('scheduledJobs');
  // The dot has no text of its own, so the same label serves the tooltip and screen readers.
  const label = t('card.unseen', { count });
  return (
    <Tooltip content={label} describes={false}>
      <span role="img" aria-label={label} className={styles.dot} data-ui="scheduled-job-card.unseen-dot" />
    </Tooltip>
  );
}

function LastRun({ run }: { run: NonNullable<ScheduledJob['latest_run']> }) {
  const { t, i18n } = useTranslation('scheduledJobs');
  // The status passes through knownRunStatus before it becomes part of a translation key; the raw
  // status still decides on the styling of a failure.
  const status = t(`runStatus.${knownRunStatus(run.status)}`);
  // While there is no finishing time to show, as for a run still going on, the item consists of
  // the status alone.
  const time = formatScheduleTime(run.finished_at, i18n.language);
  return (
    <li data-ui="scheduled-job-card.last-run" className={run.status === 'failed' ? styles.failed : undefined}>
      {time ? t('card.lastRun', { status, time }) : status}
    </li>
  );
}

/**
 * Running and pausing are disabled while the job is busy, but editing and deleting stay available.
 * A completed job has no item for pausing, and a paused one offers to resume instead.
 */
function JobMenu({ job, actions, busy }: Omit<ScheduledJobCardProps, 'onOpen'>) {
  const { t } = useTranslation('scheduledJobs');
  return (
    <MoreMenu
      label={t('card.menu')}
      className={styles.menuButton}
      data-ui="scheduled-job-card.menu-button"
      items={[
        {
          type: 'item',
          key: 'run',
          label: t('actions.runNow'),
          disabled: busy,
          onSelect: () => actions.runNow(job),
        },
        {
          type: 'item',
          key: 'pause',
          label: t(job.status === 'paused' ? 'actions.resume' : 'actions.pause'),
          disabled: busy,
          hidden: job.status === 'completed',
          onSelect: () => actions.togglePause(job),
        },
        { type: 'item', key: 'edit', label: t('actions.edit'), onSelect: () => actions.edit(job) },
        { type: 'divider', key: 'divider' },
        { type: 'item', key: 'delete', label: t('actions.delete'), onSelect: () => actions.remove(job) },
      ]}
    />
  );
}

/** The beginning of a prompt, on one line. */
function promptPreview(prompt: string): string {
  // Whitespace is collapsed before counting, so line breaks and indentation do not use up the
  // preview. Spreading splits the text by code points, which keeps the cut from halving an emoji
  // stored as two code units. A text of 240 characters stays whole; one of 241 is cut to 240 and
  // gets the ellipsis.
  const characters = [...prompt.replace(/\s+/g, ' ').trim()];
  return characters.length > LONGEST_PREVIEW
    ? `${characters.slice(0, LONGEST_PREVIEW).join('')}…`
    : characters.join('');
}
