import { z } from 'zod';
import {
  type ComposerKey,
  composers,
  documentOf,
  type FileContext,
  type InputDocument,
  textOf,
} from '#renderer/features/composer/composer.ts';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { hasNoPanelsAtom } from '#renderer/features/panels/panels.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { FileTarget } from '#shared/service-api/file-targets.ts';
import { attachStored, toStored } from '../../input/attach-images.ts';
import { selectedQuickActionAtom } from '../../quick-actions/quick-action.ts';
import { quickActionTemplateText } from '../../quick-actions/quick-action-template-text.ts';
import { editedWaitingAtom } from './edit-waiting.ts';

const tagSchema = z.object({ path: z.string(), isFolder: z.boolean(), isPinned: z.boolean().optional() });
const documentSchema = z.array(z.array(z.union([z.string(), tagSchema])));

export const typedQuestionsSchema: z.ZodType<TypedQuestions> = z.object({
  chatWindow: documentSchema,
  home: documentSchema,
  fileContext: z
    .object({ conversationId: z.string(), target: FileTarget, selectedContent: z.string() })
    .optional(),
  images: z.object({ chatWindow: z.array(z.string()), home: z.array(z.string()) }).optional(),
});

/** What stands in the question fields, as it is stored. */
export interface TypedQuestions extends Record<ComposerKey, InputDocument> {
  /** What the question in the chat asks to change. */
  fileContext?: FileContext;
  /** The attached pictures. */
  images?: Record<ComposerKey, readonly string[]>;
}

/** Undefined if nothing has been typed. */
export function typedQuestions(): TypedQuestions | undefined {
  const { chatWindow, home } = composers;
  const action = pageStore.get(selectedQuickActionAtom);
  // A waiting question that is being edited is kept where it waits.
  const inChat = pageStore.get(editedWaitingAtom)?.aside ?? {
    document: pageStore.get(chatWindow.documentAtom),
    fileContext: pageStore.get(chatWindow.fileContextAtom),
    images: pageStore.get(chatWindow.attachedImagesAtom),
  };
  const atHome = pageStore.get(home.documentAtom);
  const images = {
    chatWindow: toStored(inChat.images),
    home: toStored(pageStore.get(home.attachedImagesAtom)),
  };
  const hasImages = Object.values(images).some((stored) => stored.length > 0);
  const text = textOf(inChat.document);
  // A form that nobody has filled in is none of its user's words.
  const isTyped = text.trim() !== '' && !(action && text === quickActionTemplateText(action.id));
  if (!isTyped && textOf(atHome).trim() === '' && !inChat.fileContext && !hasImages) return undefined;
  return {
    chatWindow: isTyped ? inChat.document : documentOf(''),
    home: atHome,
    ...(inChat.fileContext && { fileContext: inChat.fileContext }),
    ...(hasImages && { images }),
  };
}

/** Puts stored questions back into their fields. False if nothing is to be shown now, or if other words stand there. */
export function showTyped({ fileContext, images, ...documents }: TypedQuestions): boolean {
  const typed = (['home', 'chatWindow'] as const)
    .map((key) => ({ composer: composers[key], document: documents[key], images: images?.[key] ?? [] }))
    .filter(({ document, images }) => textOf(document).trim() !== '' || images.length > 0);
  // Where the home is on view, the chat's question would wait unseen.
  const isHomeOnView = pageStore.get(hasNoPanelsAtom) && pageStore.get(viewingChatIdAtom) === null;
  if (isHomeOnView && typed.length === 1) for (const question of typed) question.composer = composers.home;
  const isInView =
    fileContext !== undefined && fileContext.conversationId === pageStore.get(viewingChatIdAtom);
  if (typed.length === 0 && !isInView) return false;
  if (typed.some(({ composer }) => !composer.isEmpty())) return false;
  for (const { composer, document, images } of typed) {
    composer.setDocument(document);
    attachStored(composer, images);
  }
  if (isInView) composers.chatWindow.setFileContext(fileContext);
  return true;
}
