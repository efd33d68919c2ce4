import { SentImages } from '../images/sent-images.tsx';
import type { UserMessage } from '../turns/message-pairs.ts';
import styles from './user-message-view.module.css';

/**
 * A question of the user, with the selected passage and the pictures. As a heading it lets people with a screen reader
 * go from question to question.
 */
export function UserMessageView({ content, selected_content: selection, images = [] }: UserMessage) {
  return (
    <div className={styles.question}>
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
