import { useTranslation } from 'react-i18next';
import styles from './load-failed.module.css';

interface LoadFailedProps {
  text: string;
  onRetry: () => void;
  'data-ui'?: string;
}

/** Shown instead of a list that could not be loaded. */
export function LoadFailed({ text, onRetry, ...rest }: LoadFailedProps) {
  const { t } = useTranslation('scheduledJobs');
  return (
    <p {...rest} role="alert" className={styles.failure}>
      {text}
      <button type="button" onClick={onRetry}>
        {t('refresh')}
      </button>
    </p>
  );
}
