import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { queryClient } from '#renderer/shared/account/query-client.tsx';
import { userApi } from '#renderer/shared/account/user-api.ts';
import { joinStops } from '#renderer/shared/join-stops.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { conversationOptionsAtom, defaultModelChoiceAtom, setConversationOptions } from './model-choice.ts';
import { knownModels } from './use-models.ts';

let stop: (() => void) | undefined;

/** Clears chosen models that the service no longer offers. Calling it again returns the same function to stop it. */
export function startModelChoiceSanitizer(): () => void {
  if (stop) return stop;
  stop = joinStops([
    () => {
      stop = undefined;
    },
    queryClient.getQueryCache().subscribe(sanitizeSelectedModels),
    pageStore.sub(defaultModelChoiceAtom, sanitizeSelectedModels),
    pageStore.sub(viewingChatIdAtom, sanitizeSelectedModels),
  ]);
  sanitizeSelectedModels();
  return stop;
}

function sanitizeSelectedModels(): void {
  const models = knownModels();
  if (models.length === 0 || !queryClient.getQueryData(userApi.QUERY_KEY)) return;
  const sanitize = (choice: string | null) => (models.some(({ id }) => id === choice) ? choice : null);

  const choice = pageStore.get(defaultModelChoiceAtom);
  if (sanitize(choice) !== choice) pageStore.set(defaultModelChoiceAtom, sanitize(choice));
  const conversationId = pageStore.get(viewingChatIdAtom) ?? '';
  const own = pageStore.get(conversationOptionsAtom).get(conversationId)?.model;
  if (own && sanitize(own) !== own) {
    setConversationOptions({ conversationId, options: { model: sanitize(own) } });
  }
}
