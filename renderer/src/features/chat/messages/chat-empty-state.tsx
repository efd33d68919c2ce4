/*
 * Fills the message area with a heading, a short notice and the quick actions. ConversationBody
 * shows it when the machine is idle and empty and no first question was asked.
 */
import { useTranslation } from 'react-i18next';
import { TorvanMarkIcon } from '#renderer/shared/components/icons/torvan-mark-icon.tsx';
import { QuickActionGrid } from '../quick-actions/quick-action-grid.tsx';
import styles from './states.module.css';

export function ChatEmptyState() {
  const { t } = useTranslation('chat');
  return (
    <div className={styles.state}>
      <TorvanMarkIcon size={36} />
      <h2>{t('askTorvan')}</h2>
      <p>
        {t('aiDisclaimer')}
        <br />
        {t('checkBeforeUse')}
      </p>
      <QuickActionGrid layout="chat" />
    </div>
  );
}
