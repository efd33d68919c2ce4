import { atom } from 'jotai';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { pageStore } from '#renderer/shared/page-store.ts';

/** The model for new conversations. With null the service decides. */
export const defaultModelChoiceAtom = atom<string | null>(null);

interface ConversationOptions {
  model: string | null;
}

export const conversationOptionsAtom = atom<ReadonlyMap<string, ConversationOptions>>(new Map());

/** The model that answers in the conversation on view. */
export const viewedModelAtom = atom(
  (get) =>
    get(conversationOptionsAtom).get(get(viewingChatIdAtom) ?? '')?.model ?? get(defaultModelChoiceAtom),
);

export function setConversationOptions(change: {
  conversationId: string;
  options: ConversationOptions;
}): void {
  const { conversationId, options } = change;
  pageStore.set(conversationOptionsAtom, (all) => new Map(all).set(conversationId, options));
}

/** Sets the model of a conversation, and of all new ones. */
export function chooseModel(conversationId: string | null, model: string): void {
  if (conversationId !== null) setConversationOptions({ conversationId, options: { model } });
  pageStore.set(defaultModelChoiceAtom, model);
}
