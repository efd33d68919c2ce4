import { viewingChatIdAtom } from '#renderer/features/page-values/chat.ts';
import { showChat } from '#renderer/features/page-values/layout.ts';
import { pageStore } from '#renderer/features/page-values/page-store.ts';
import { projectIdAtom } from '#renderer/features/page-values/project.ts';
import type { ConversationTarget } from '#shared/ipc/namespaces/app.ts';

/** Brings the conversation on view; false for one that is not of the open project. */
export function openConversationTarget({ conversationId, projectId }: ConversationTarget): boolean {
  if (projectId === null || projectId !== pageStore.get(projectIdAtom)) return false;
  pageStore.set(viewingChatIdAtom, conversationId);
  showChat();
  return true;
}
