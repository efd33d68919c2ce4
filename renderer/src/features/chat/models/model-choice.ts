import { atom } from 'jotai';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { pageStore } from '#renderer/shared/page-store.ts';

/** The model of new conversations; null leaves the choice to the service. */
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

/** Later conversations begin with the choice, too. */
export function chooseModel(conversationId: string | null, model: string): void {
  if (conversationId !== null) setConversationOptions({ conversationId, options: { model } });
  pageStore.set(defaultModelChoiceAtom, model);
}
