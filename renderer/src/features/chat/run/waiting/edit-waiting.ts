import { atom } from 'jotai';
import { type ComposerContent, composers, textOf } from '#renderer/features/composer/composer.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { attachStored, uploadAgain } from '../../input/attach-images.ts';
import type { WaitingQuestion } from './waiting-questions.ts';

const composer = composers.chatWindow;

/** The waiting question that is being edited, and the text that was in the field before. */
export const editedWaitingAtom = atom<{ id: string; aside: ComposerContent } | null>(null);

/** Moves a waiting question to the question field to edit it. It keeps its place in the queue. */
export function editWaiting({ id, runId, document, question }: WaitingQuestion): void {
  stopEditing();
  pageStore.set(editedWaitingAtom, { id, aside: composer.takeOut() });
  const { canvas_context: canvasContext, file_target: target, selected_content = '' } = question;
  composer.putIn({
    document,
    images: [],
    canvasContext: (canvasContext ?? null) as ComposerContent['canvasContext'],
    fileContext: target ? { conversationId: runId, target, selectedContent: selected_content } : null,
    isCanvasRequested: question.canvas_requested ?? false,
  });
  attachStored(composer, question.images);
  composer.requestFocusAtEnd();
}

/** As a question is to be stored: what was changed in the field so far is its user's to send. */
export function withEdits(waiting: WaitingQuestion): WaitingQuestion {
  if (pageStore.get(editedWaitingAtom)?.id !== waiting.id) return waiting;
  const document = pageStore.get(composer.documentAtom);
  const content = textOf(document).trim();
  if (content === '' || content === waiting.question.content) return waiting;
  return { ...waiting, document, question: { ...waiting.question, content }, state: 'unsent' };
}

/** Ends editing and restores the text that was in the field before. */
export function stopEditing(): void {
  const edited = pageStore.get(editedWaitingAtom);
  if (!edited) return;
  pageStore.set(editedWaitingAtom, null);
  composer.putIn(edited.aside);
  // Pictures that lay aside have not heard of the end of their upload.
  uploadAgain(composer);
}
