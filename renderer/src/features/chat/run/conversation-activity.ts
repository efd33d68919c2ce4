import { atom } from 'jotai';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { pageStore } from '#renderer/shared/page-store.ts';

/** Conversations with a new answer that was completed while another one was on view. */
export const conversationActivityAtom = atom<ReadonlyMap<string, 'completed'>>(new Map());

export function markCompleted(conversationId: string): void {
  if (pageStore.get(viewingChatIdAtom) === conversationId) return;
  pageStore.set(conversationActivityAtom, (marks) => new Map(marks).set(conversationId, 'completed'));
}

export function clearActivity(conversationId: string): void {
  pageStore.set(
    conversationActivityAtom,
    (marks) => new Map([...marks].filter(([id]) => id !== conversationId)),
  );
}
