import { useTranslation } from 'react-i18next';
import styles from './activity-feed.module.css';

/** Shows what the agent is doing while no tool runs. */
export function LiveLine({ hasWorked, writtenLength }: { hasWorked: boolean; writtenLength: number }) {
  const { t } = useTranslation('chat', { keyPrefix: 'activity' });
  const stage = hasWorked ? t('stages.responding') : t('stages.working');
  return (
    <li>
      <p className={styles.row}>
        <i className={styles.dot} />
        <span className={styles.text}>
          {writtenLength > 0 ? t('live.writing', { count: writtenLength }) : stage}
        </span>
      </p>
    </li>
  );
}
