import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { showToUser, tabOfConversation } from './browser-call.ts';

/**
 * The agent waits until its question is answered, so whoever opens its conversation sees it. Leaving it, or closing the
 * panel, is no answer.
 */
export function showPendingQuestions(): () => void {
  return pageStore.sub(viewingChatIdAtom, () => {
    const tab = tabOfConversation(pageStore.get(viewingChatIdAtom));
    if (tab?.confirmation) showToUser(tab.id);
  });
}
