import type { UserMessage } from '../turns/message-pairs.ts';
import styles from './message-list.module.css';
import { UserMessageView } from './user-message-view.tsx';

/** Shows the question while the code for the message list is still loading, in the position that it will have there. */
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
