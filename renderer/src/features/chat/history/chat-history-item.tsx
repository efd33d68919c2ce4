import { useAtomValue } from 'jotai';
import { NotebookPen, Pencil, Trash2 } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { Spinner } from '#renderer/shared/components/icons/spinner.tsx';
import { relativeTime } from '#renderer/shared/time/relative-time.ts';
import { chatRunsAtom, isLive } from '../run/chat-runs.ts';
import { conversationActivityAtom } from '../run/conversation-activity.ts';
import { conversationTasksAtom, isAtWork } from '../run/conversation-tasks.ts';
import styles from './chat-history.module.css';
import type { ChatHistory, ChatRoom } from './use-chat-history-panel.ts';

interface ChatHistoryItemProps {
  chatRoom: ChatRoom;
  now: number;
  history: ChatHistory;
}

export function ChatHistoryItem({ chatRoom, now, history }: ChatHistoryItemProps) {
  const { t } = useTranslation(['chat', 'file', 'common']);
  const id = String(chatRoom.id);
  const isViewed = useAtomValue(viewingChatIdAtom) === id;
  const title = chatRoom.title || t('noTitle');
  const age = relativeTime(chatRoom.updated_at, now);
  return (
    <div className={styles.item} data-conversation-id={id}>
      <button
        type="button"
        className={styles.open}
        aria-current={isViewed || undefined}
        title={title}
        onClick={() => history.open(id)}
      >
        <ChatActivityIndicator conversationId={id} />
        <span className={styles.title}>{title}</span>
        {chatRoom.canvases.length > 0 && (
          <span className={styles.badge} title={t('common:canvas.chatListBadgeTooltip')}>
            <NotebookPen size={14} aria-hidden="true" />
          </span>
        )}
        {age && <span className={styles.age}>{t(`updatedTime.${age.unit}`, { count: age.count })}</span>}
      </button>
      <span className={styles.actions}>
        <IconButton
          label={t('file:rename')}
          icon={<Pencil size={14} />}
          onClick={() => history.startRenaming(id)}
        />
        <IconButton
          label={t('file:delete')}
          icon={<Trash2 size={14} />}
          onClick={() => history.startDeleting(id)}
        />
      </span>
    </div>
  );
}

/** Shows that the conversation is being answered, or has a new answer that was not looked at. */
function ChatActivityIndicator({ conversationId }: { conversationId: string }) {
  const isStreaming = isLive(useAtomValue(chatRunsAtom).get(conversationId));
  const isWorkedOn = isAtWork(useAtomValue(conversationTasksAtom).get(conversationId));
  const isCompleted = useAtomValue(conversationActivityAtom).has(conversationId);
  if (isStreaming || isWorkedOn) return <Spinner size={14} className={styles.activity} />;
  return isCompleted && <i className={`${styles.activity} ${styles.dot}`} />;
}
