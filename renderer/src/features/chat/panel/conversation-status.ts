import { atom } from 'jotai';
import type { ComponentType } from 'react';
import { pageStore } from '#renderer/shared/page-store.ts';

type StatusLine = ComponentType<{ conversationId: string }>;

/** In a record, since a component by itself would be taken for a way to compute the value. */
export const conversationStatusAtom = atom<{ Line: StatusLine } | null>(null);

/** Puts a line above the composer, for tools that work for the conversation on view. */
export function setConversationStatusLine(Line: StatusLine): () => void {
  pageStore.set(conversationStatusAtom, { Line });
  return () => pageStore.set(conversationStatusAtom, null);
}
