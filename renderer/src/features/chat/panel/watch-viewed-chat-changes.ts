import { viewingChatIdAtom } from '#renderer/features/page-values/chat.ts';
import { composers } from '#renderer/features/page-values/composer.ts';
import { pageStore } from '#renderer/features/page-values/page-store.ts';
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
