import { useTranslation } from 'react-i18next';
import { SentImages } from '../images/sent-images.tsx';
import type { UserMessage } from '../turns/message-pairs.ts';
import styles from './user-message-view.module.css';

/**
 * A question of the user, with the selected passage and the pictures. As a heading it lets people with a screen reader
 * go from question to question.
 */
export function UserMessageView({
  content,
  selected_content: selection,
  file_target: target,
  images = [],
}: UserMessage) {
  const { t } = useTranslation('chat');
  return (
    <div className={styles.question}>
      {target && <p className={styles.target}>{t('fileRevisionTarget', { label: target.label })}</p>}
      {selection && <blockquote className={styles.selection}>{selection}</blockquote>}
      {images.length > 0 && (
        <div className={styles.images}>
          <SentImages ids={images} />
        </div>
      )}
      {content && <h2 className={styles.words}>{content}</h2>}
    </div>
  );
}
