import { useAtomValue } from 'jotai';
import { Clock } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { viewedQueueAtom } from '../run/viewed-queue.ts';
import styles from './queue-notice.module.css';

const texts = { user_limit: 'userLimitPosition', capacity: 'capacity', pressure: 'pressure' } as const;

/** Explains why an answer has not started yet. */
export function QueueNotice() {
  const { t } = useTranslation('chat', { keyPrefix: 'activity.queue' });
  const queue = useAtomValue(viewedQueueAtom);
  if (!queue) return null;
  return (
    <p role="status" className={styles.waits}>
      <Clock size={14} strokeWidth={1.75} aria-hidden="true" />
      {t(texts[queue.reason], { position: queue.position })}
    </p>
  );
}
