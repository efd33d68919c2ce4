import type { UserMessage } from '../turns/message-pairs.ts';
import styles from './user-message-view.module.css';

/** What the user said, with the passage that it was about. */
export function UserMessageView({ content, selected_content: selection }: UserMessage) {
  return (
    <div className={styles.question}>
      {selection && <blockquote className={styles.selection}>{selection}</blockquote>}
      {content}
    </div>
  );
}
