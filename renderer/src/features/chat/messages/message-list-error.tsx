import { CircleAlert } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import styles from './states.module.css';

interface MessageListErrorProps {
  /** What could not be read; by default the conversation. */
  title?: string;
  onRetry(): void;
  isRetrying: boolean;
}

export function MessageListError({ title, onRetry, isRetrying }: MessageListErrorProps) {
  const { t } = useTranslation(['chat', 'common']);
  return (
    <div role="alert" className={styles.state}>
      <CircleAlert size={18} color="var(--color-danger-text)" aria-hidden="true" />
      <h2>{title ?? t('historyLoadFailed')}</h2>
      <p>{t('historyLoadRetryHelp')}</p>
      <Button loading={isRetrying} onClick={onRetry}>
        {isRetrying ? t('historyReloading') : t('common:retry')}
      </Button>
    </div>
  );
}
