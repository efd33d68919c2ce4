import { useTranslation } from 'react-i18next';
import { SidePanel } from '#renderer/features/layout/side-panel.tsx';
import { hasFailed } from '#renderer/shared/account/query-client.tsx';
import { ConfirmDialog } from '#renderer/shared/components/dialogs/confirm-dialog.tsx';
import { MessageListError } from '../messages/message-list-error.tsx';
import { NewChatButton } from '../panel/new-chat-button.tsx';
import styles from './chat-history.module.css';
import { ChatHistoryList } from './chat-history-list.tsx';
import { useChatHistoryPanel } from './use-chat-history-panel.ts';

/** The list of the project's conversations, to open, rename and delete them. */
export function ChatHistoryPanel({ onClose }: { onClose(): void }) {
  const { t } = useTranslation('chat');
  const panel = useChatHistoryPanel({ onClose });
  const { chatRooms, list, deleteTargetChatId } = panel;
  return (
    <SidePanel
      title={t('chatHistory')}
      storageKey="chat-history-panel"
      onClose={onClose}
      action={<NewChatButton onClick={onClose} />}
    >
      {list.isError || hasFailed(list) ? (
        <MessageListError
          title={t('chatListLoadFailed')}
          onRetry={() => void list.refetch()}
          isRetrying={list.isFetching}
        />
      ) : list.isLoading ? (
        <div className={styles.skeleton} aria-busy="true">
          {Array.from({ length: 8 }, (_, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the placeholders never change.
            <div key={i} />
          ))}
        </div>
      ) : chatRooms.length === 0 ? (
        <p className={styles.empty}>{t('historyEmpty')}</p>
      ) : (
        <ChatHistoryList {...panel} />
      )}
      <ConfirmDialog
        open={deleteTargetChatId !== null}
        onOpenChange={panel.cancelDeleting}
        title={t('deleteChatHistory')}
        description={[t('deleteChatWarning'), panel.losesCanvases && t('deleteCanvasWarning')]
          .filter(Boolean)
          .join('\n')}
        cancelButtonText={t('cancel')}
        confirmButtonText={t('delete')}
        confirmButtonVariant="danger"
        confirmButtonLoading={panel.isDeleting}
        keepOpenOnConfirm
        onConfirm={panel.confirmDeleting}
      />
    </SidePanel>
  );
}
