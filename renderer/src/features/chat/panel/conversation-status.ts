import { atom } from 'jotai';
import type { ComponentType } from 'react';
import { pageStore } from '#renderer/shared/page-store.ts';

type StatusLine = ComponentType<{ conversationId: string }>;

/** Wrapped in an object, because an atom would call a plain component as an update function. */
export const conversationStatusAtom = atom<{ Line: StatusLine } | null>(null);

/** Shows a component above the question field, for tools that work for the conversation on view. */
export function setConversationStatusLine(Line: StatusLine): () => void {
  pageStore.set(conversationStatusAtom, { Line });
  return () => pageStore.set(conversationStatusAtom, null);
}
