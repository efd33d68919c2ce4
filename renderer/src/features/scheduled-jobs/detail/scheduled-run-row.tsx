/*
 * Draws one run of a job as a list item: status, trigger, times, and the error text if there is
 * one. It holds no state and leaves opening the conversation to its parent.
 */
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import type { ScheduledRun } from '#shared/service-api/scheduled-jobs.ts';
import { formatScheduleTime } from '../access/format-schedule-time.ts';
import { ScheduledRunStatusBadge } from '../status-badges.tsx';
import styles from './scheduled-run-row.module.css';

interface ScheduledRunRowProps {
  run: ScheduledRun;
  onOpenConversation: (conversationId: number) => void;
}

export function ScheduledRunRow({ run, onOpenConversation }: ScheduledRunRowProps) {
  const { t, i18n } = useTranslation('scheduledJobs');
  // As a constant it stays narrowed to a number inside the click handler, after the check for
  // null.
  const { conversation_id: conversationId } = run;
  const finishedAt = formatScheduleTime(run.finished_at, i18n.language);
  // Parts that don't apply are falsy and are filtered out before joining, so no separator is left
  // over. A first attempt still running shows only its planned time; a finished second attempt
  // shows all three parts.
  const facts = [
    t('run.scheduledFor', { time: formatScheduleTime(run.scheduled_for, i18n.language) }),
    finishedAt && t('run.finishedAt', { time: finishedAt }),
    run.attempt > 1 && t('run.attempt', { count: run.attempt }),
  ];
  return (
    <li className={styles.run} data-ui="scheduled-job-run.row" data-run-id={run.id}>
      <span className={styles.status}>
        <ScheduledRunStatusBadge status={run.status} />
      </span>
      <span>{t(run.trigger === 'manual' ? 'trigger.manual' : 'trigger.schedule')}</span>
      <span className={styles.facts}>{facts.filter(Boolean).join(' · ')}</span>
      {conversationId !== null && (
        <Button
          variant="ghost"
          size="small"
          className={styles.open}
          data-ui="scheduled-job-run.open-conversation-button"
          onClick={() => onOpenConversation(conversationId)}
        >
          {t('actions.openConversation')}
        </Button>
      )}
      {run.error && <p className={styles.error}>{run.error}</p>}
    </li>
  );
}
