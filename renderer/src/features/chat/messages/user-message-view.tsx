import { SentImages } from '../images/sent-images.tsx';
import type { UserMessage } from '../turns/message-pairs.ts';
import styles from './user-message-view.module.css';

/** What the user said, with the passage and the pictures that it was about. */
export function UserMessageView({ content, selected_content: selection, images = [] }: UserMessage) {
  return (
    <div className={styles.question}>
      {selection && <blockquote className={styles.selection}>{selection}</blockquote>}
      {images.length > 0 && (
        <div className={styles.images}>
          <SentImages ids={images} />
        </div>
      )}
      {content}
    </div>
  );
}
