import { useTranslation } from 'react-i18next';
import styles from './jump-to-end.module.css';

/** The button to jump to the end, shown while the end is out of view. */
export function JumpToEnd({ onClick }: { onClick(): void }) {
  const { t } = useTranslation('chat', { keyPrefix: 'activity' });
  return (
    <button type="button" className={styles.jump} aria-label={t('scrollToBottom')} onClick={onClick}>
      {t('scrollToBottomLabel')}
    </button>
  );
}
