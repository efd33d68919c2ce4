import { isSettingsOpenAtom } from '#renderer/features/layout/is-settings-open.ts';
import { showChat } from '#renderer/features/layout/layout.ts';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { workspaceModeAtom } from '#renderer/features/layout/workspace-mode.ts';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import type { ConversationTarget } from '#shared/ipc/namespaces/app.ts';

/** Opens the conversation. Returns false if it doesn't belong to the open project. */
export function openConversationTarget({ conversationId, projectId }: ConversationTarget): boolean {
  if (projectId === null || projectId !== pageStore.get(projectIdAtom)) return false;
  pageStore.set(viewingChatIdAtom, conversationId);
  showChat();
  // The settings may cover the workspace when a notification is clicked.
  pageStore.set(isSettingsOpenAtom, false);
  pageStore.set(workspaceModeAtom, 'chat');
  return true;
}
