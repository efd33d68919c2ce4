import { useVirtualizer } from '@tanstack/react-virtual';
import { useRef } from 'react';
import { useMinuteTicker } from '#renderer/shared/time/use-minute-ticker.ts';
import styles from './chat-history.module.css';
import { ChatHistoryItem } from './chat-history-item.tsx';
import { ChatHistoryRenameInput } from './chat-history-rename-input.tsx';
import type { ChatHistory } from './use-chat-history-panel.ts';
import { useConversationDrag } from './use-conversation-drag.ts';

const CONVERSATION_ROW_HEIGHT = 32;
/** How many rows are drawn above and below the visible ones. */
const OVERSCAN = 6;

export function ChatHistoryList(history: ChatHistory) {
  const { chatRooms, renamingChatId, saveTitle, cancelRenaming } = history;
  const now = useMinuteTicker();
  // Dragging is off while a title is edited, because it would interfere with selecting text.
  const { dragPropsOf, leaveList } = useConversationDrag(
    chatRooms.map(({ id }) => id),
    renamingChatId === null,
  );
  const scrollerRef = useRef<HTMLDivElement>(null);
  const list = useVirtualizer({
    count: chatRooms.length,
    getScrollElement: () => scrollerRef.current,
    estimateSize: () => CONVERSATION_ROW_HEIGHT,
    overscan: OVERSCAN,
  });
  return (
    <div ref={scrollerRef} className={styles.scroller}>
      <ul style={{ height: list.getTotalSize() }} onDragLeave={leaveList}>
        {list.getVirtualItems().map(({ index, start, size }) => {
          const chatRoom = chatRooms[index];
          if (!chatRoom) return null;
          const id = String(chatRoom.id);
          return (
            <li key={id} style={{ height: size, transform: `translateY(${start}px)` }} {...dragPropsOf(id)}>
              {id === renamingChatId ? (
                <ChatHistoryRenameInput
                  title={chatRoom.title}
                  onSave={(title) => saveTitle(id, title)}
                  onCancel={cancelRenaming}
                />
              ) : (
                <ChatHistoryItem chatRoom={chatRoom} now={now} history={history} />
              )}
            </li>
          );
        })}
      </ul>
    </div>
  );
}
