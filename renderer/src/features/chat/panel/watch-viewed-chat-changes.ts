import { composers } from '#renderer/features/composer/composer.ts';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { unhighlight } from '../citations/document-highlighter.ts';
import { clearActivity } from '../run/conversation-activity.ts';

/** Leaves behind what belongs to the conversation that was on view. */
export function watchViewedChatChanges(): () => void {
  return pageStore.sub(viewingChatIdAtom, () => {
    const id = pageStore.get(viewingChatIdAtom);
    unhighlight();
    const { canvasContextAtom, clearCanvasContext } = composers.chatWindow;
    const context = pageStore.get(canvasContextAtom);
    if (context && context.conversationId !== id) clearCanvasContext();
    if (id !== null) clearActivity(id);
  });
}
