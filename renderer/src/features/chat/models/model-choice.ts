import { atom } from 'jotai';
import { atomWithStorage } from 'jotai/utils';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import type { AnswerMode } from '#shared/service-api/conversations.ts';

/** The model for new conversations. With null the service decides. */
export const defaultModelChoiceAtom = atomWithStorage<string | null>('chat.model', null, undefined, {
  getOnInit: true,
});

/** The answer mode for new conversations. */
const defaultAnswerModeAtom = atomWithStorage<AnswerMode>('chat.answerMode', 'standard', undefined, {
  getOnInit: true,
});

interface ConversationOptions {
  model?: string | null;
  answerMode?: AnswerMode;
}

export const conversationOptionsAtom = atom<ReadonlyMap<string, ConversationOptions>>(new Map());

/** The model that answers in the conversation on view. */
export const viewedModelAtom = atom(
  (get) =>
    get(conversationOptionsAtom).get(get(viewingChatIdAtom) ?? '')?.model ?? get(defaultModelChoiceAtom),
);

/** The answer mode of the conversation on view, which only some models have. */
export const viewedAnswerModeAtom = atom(
  (get) =>
    get(conversationOptionsAtom).get(get(viewingChatIdAtom) ?? '')?.answerMode ?? get(defaultAnswerModeAtom),
);

/** Changes the given options of a conversation. */
export function setConversationOptions(change: {
  conversationId: string;
  options: ConversationOptions;
}): void {
  const { conversationId, options } = change;
  pageStore.set(conversationOptionsAtom, (all) =>
    new Map(all).set(conversationId, { ...all.get(conversationId), ...options }),
  );
}

/** Sets the model of a conversation, and of all new ones. */
export function chooseModel(conversationId: string | null, model: string): void {
  if (conversationId !== null) setConversationOptions({ conversationId, options: { model } });
  pageStore.set(defaultModelChoiceAtom, model);
}

/** Sets the answer mode of a conversation, and of all new ones. */
export function chooseAnswerMode(conversationId: string | null, answerMode: AnswerMode): void {
  if (conversationId !== null) setConversationOptions({ conversationId, options: { answerMode } });
  pageStore.set(defaultAnswerModeAtom, answerMode);
}
