import type { UserMessage } from '../turns/message-pairs.ts';
import styles from './message-list.module.css';
import { UserMessageView } from './user-message-view.tsx';

/** Shows what was asked until all is there that answers are drawn with, in the place that it will have then. */
export function AskedQuestion(question: UserMessage) {
  return (
    <div className={styles.frame}>
      <div className={styles.list}>
        <article>
          <UserMessageView {...question} />
        </article>
      </div>
    </div>
  );
}
