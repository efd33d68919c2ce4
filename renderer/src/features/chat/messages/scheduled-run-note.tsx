import { CalendarClock } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import type { Message } from '#shared/service-api/conversations.ts';
import styles from './scheduled-run-note.module.css';

/** Names the scheduled task that asked the question below, since nobody typed it. */
export function ScheduledRunNote({ scheduled_job: job, interrupted }: Message) {
  const { t } = useTranslation('scheduledJobs');
  return (
    <p className={styles.note}>
      <CalendarClock size={14} strokeWidth={1.75} aria-hidden="true" />
      {job && job.title !== job.prompt && <strong>{job.title}</strong>}
      {t(interrupted ? 'resultCard.failed' : 'resultCard.completed')}
    </p>
  );
}
