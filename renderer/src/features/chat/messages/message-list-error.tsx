/*
 * Shows a failed load as an alert with a button to try again, which changes its label while a
 * retry is running.
 */
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { AlertIcon } from '#renderer/shared/components/icons/alert-icon.tsx';
import styles from './states.module.css';

interface MessageListErrorProps {
  /** Says what could not be loaded. By default the conversation. */
  title?: string;
  onRetry(): void;
  isRetrying: boolean;
}

export function MessageListError({ title, onRetry, isRetrying }: MessageListErrorProps) {
  // Keys without a prefix are looked up in the first namespace, "chat"; the retry label names
  // "common" itself.
  const { t } = useTranslation(['chat', 'common']);
  return (
    <div role="alert" className={styles.state}>
      <AlertIcon />
      <h2>{title ?? t('historyLoadFailed')}</h2>
      <p>{t('historyLoadRetryHelp')}</p>
      <Button loading={isRetrying} onClick={onRetry}>
        {isRetrying ? t('historyReloading') : t('common:retry')}
      </Button>
    </div>
  );
}
