import { composers } from '#renderer/features/composer/composer.ts';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { unhighlight } from '../citations/document-highlighter.ts';
import { clearActivity } from '../run/conversation-activity.ts';
import { editedWaitingAtom, stopEditing } from '../run/waiting/edit-waiting.ts';
import { viewedWaitingAtom } from '../run/waiting/waiting-questions.ts';

/** Clears what belongs to the previous conversation when another one is opened. */
export function watchViewedChatChanges(): () => void {
  return pageStore.sub(viewingChatIdAtom, () => {
    const id = pageStore.get(viewingChatIdAtom);
    unhighlight();
    // An edited question stays if its conversation is the new one, which may just have been created.
    const { id: editedId } = pageStore.get(editedWaitingAtom) ?? {};
    if (editedId && !pageStore.get(viewedWaitingAtom).some((waiting) => waiting.id === editedId))
      stopEditing();
    const { canvasContextAtom, clearCanvasContext, fileContextAtom, clearFileContext } = composers.chatWindow;
    const isOfOther = (context: { conversationId: string } | null) =>
      context && context.conversationId !== id;
    if (isOfOther(pageStore.get(canvasContextAtom))) clearCanvasContext();
    if (isOfOther(pageStore.get(fileContextAtom))) clearFileContext();
    if (id !== null) clearActivity(id);
  });
}
