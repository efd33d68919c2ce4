import { useAtomValue } from 'jotai';
import { useState } from 'react';
import { activeCanvasConversationIdAtom } from '#renderer/features/canvas/canvases.ts';
import { openCanvases } from '#renderer/features/canvas/open-canvases.ts';
import { focusDocument } from '#renderer/features/layout/layout.ts';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import {
  useDeleteConversation,
  useGetConversations,
  useUpdateConversationTitle,
} from '../conversations/conversation-api.ts';

export function useChatHistoryPanel({ onClose }: { onClose(): void }) {
  const list = useGetConversations({ projectId: useAtomValue(projectIdAtom) });
  const [renamingChatId, setRenamingChatId] = useState<string | null>(null);
  const [deleteTargetChatId, setDeleteTargetChatId] = useState<string | null>(null);
  const rename = useUpdateConversationTitle({ onSuccess: () => setRenamingChatId(null) });
  const remove = useDeleteConversation({
    onSuccess: (id) => {
      setDeleteTargetChatId(null);
      openCanvases()?.forgetConversation(id);
      if (pageStore.get(viewingChatIdAtom) === id) pageStore.set(viewingChatIdAtom, null);
    },
  });

  const chatRooms = list.data?.conversations ?? [];
  const deleteTarget = chatRooms.find(({ id }) => String(id) === deleteTargetChatId);
  // A canvas that was just created may not be in the list yet.
  const hasOpenCanvas = useAtomValue(activeCanvasConversationIdAtom) === deleteTargetChatId;
  return {
    list,
    chatRooms,
    renamingChatId,
    deleteTargetChatId,
    losesCanvases: deleteTarget !== undefined && (deleteTarget.canvases.length > 0 || hasOpenCanvas),
    isDeleting: remove.isPending,
    open(id: string): void {
      pageStore.set(viewingChatIdAtom, id);
      focusDocument();
      onClose();
    },
    startRenaming: setRenamingChatId,
    cancelRenaming: () => setRenamingChatId(null),
    saveTitle: (id: string, title: string) => rename.mutate({ id, title }),
    startDeleting: setDeleteTargetChatId,
    cancelDeleting: () => setDeleteTargetChatId(null),
    confirmDeleting: () => deleteTargetChatId !== null && remove.mutate(deleteTargetChatId),
  };
}

export type ChatHistory = ReturnType<typeof useChatHistoryPanel>;
export type ChatRoom = ChatHistory['chatRooms'][number];
