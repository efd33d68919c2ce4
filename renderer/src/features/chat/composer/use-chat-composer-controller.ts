import { atom, useAtomValue } from 'jotai';
import { type ComposerKey, composers } from '#renderer/features/composer/composer.ts';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { useGetConversation } from '../conversations/conversation-api.ts';
import { attachImages, uploadAgain } from '../input/attach-images.ts';
import { chatSubmissionService } from '../run/asking/chat-submission-service.ts';
import { isLive, viewedRunAtom } from '../run/chat-runs.ts';
import { isAtWork, viewedTaskAtom } from '../run/conversation-tasks.ts';
import { editedWaitingAtom, stopEditing } from '../run/waiting/edit-waiting.ts';

interface ControllerOptions {
  contextKey: ComposerKey;
  /** Prevents sending until the conversation has been loaded. */
  includeHistoryLoading?: boolean;
  /** Called when a question has been accepted. */
  afterSubmit?(): void;
}

/** Whether the conversation on view is being answered. */
const isChatProcessingAtom = atom((get) => isLive(get(viewedRunAtom)) || isAtWork(get(viewedTaskAtom)));

const isStoppingAtom = atom(
  (get) => get(viewedRunAtom)?.isCanceling === true || get(viewedTaskAtom)?.status === 'canceling',
);

export function useChatComposerController({
  contextKey,
  includeHistoryLoading = false,
  afterSubmit,
}: ControllerOptions) {
  const composer = composers[contextKey];
  const viewingChatId = useAtomValue(viewingChatIdAtom);
  const { data } = useGetConversation({ id: includeHistoryLoading ? viewingChatId : null });

  const handleSubmit = async (text: string): Promise<boolean> => {
    const { get } = pageStore;
    uploadAgain(composer);
    const images = get(composer.attachedImagesAtom);
    const canvasContext = get(composer.canvasContextAtom);
    const fileContext = get(composer.fileContextAtom);
    const isCanvasRequested = get(composer.isCanvasRequestedAtom);
    const tags = get(composer.fileMetasAtom);
    const projectId = get(projectIdAtom);
    const document = get(composer.documentAtom);
    const editedId = contextKey === 'chatWindow' ? get(editedWaitingAtom)?.id : undefined;
    const isAccepted = await chatSubmissionService.handleChatSubmit(text, tags, images, canvasContext, {
      document,
      editedId,
      fileContext,
      isCanvasRequested,
    });
    if (!isAccepted) return false;
    // It applies to one question only. Editing another one ends with the switch as it was.
    composer.requestCanvas(false);
    if (editedId) stopEditing();
    // Attachments that were added while sending belong to the next question.
    composer.removeAttachedImages(images.map(({ id }) => id));
    if (get(composer.canvasContextAtom) === canvasContext) composer.clearCanvasContext();
    if (get(composer.fileContextAtom) === fileContext) composer.clearFileContext();
    if (get(projectIdAtom) === projectId) afterSubmit?.();
    return true;
  };

  const isChatProcesing = useAtomValue(isChatProcessingAtom);
  const hasAttachment = useAtomValue(composer.hasAttachmentAtom);
  return {
    handleSubmit,
    /** What the user may want to ask next. It is about the last answer, not about what is attached. */
    suggestion: isChatProcesing || hasAttachment ? undefined : data?.messages.at(-1)?.suggestion,
    /** Returns whether a waiting question was being edited. */
    stopEditing(): boolean {
      const isEditing = contextKey === 'chatWindow' && pageStore.get(editedWaitingAtom) !== null;
      if (isEditing) stopEditing();
      return isEditing;
    },
    abortStream: () => chatSubmissionService.abortStream(),
    handleImagePaste: (images: File[]) => attachImages(composer, images),
    isChatProcesing,
    isStopping: useAtomValue(isStoppingAtom),
    isHistoryLoading: includeHistoryLoading && viewingChatId !== null && data === undefined,
    isImageUploading: useAtomValue(composer.isAttachingAtom),
  };
}
