import { atom } from 'jotai';
import { selectAtom } from 'jotai/utils';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import type { Message } from '#shared/service-api/conversations.ts';
import type { RunRequest } from '#shared/service-api/runs.ts';
import type { StreamingAnswer } from './answer.ts';

/** "request": sent, no answer yet; "syncing": the answer is complete, but not read back yet. */
export type ChatStatus = 'request' | 'streaming' | 'syncing' | 'idle';

/** A question of this page and its answer, from the moment it is sent. */
export interface ChatRun {
  readonly status: ChatStatus;
  readonly request: RunRequest;
  readonly userMessage: Message;
  readonly aiMessage: StreamingAnswer;
  /** The messages that the conversation held when the question was asked. */
  readonly storedBefore: number;
  /** Known once the service has begun. */
  readonly taskId?: string;
  readonly isCanceling?: boolean;
  readonly startedAt: number;
}

/** The last run of each conversation that this page has asked in. */
export const chatRunsAtom = atom<ReadonlyMap<string, ChatRun>>(new Map());

export const viewedRunAtom = atom((get) => get(chatRunsAtom).get(get(viewingChatIdAtom) ?? ''));

export const streamingChatIdAtom = atom((get) => (get(viewedRunAtom) ? get(viewingChatIdAtom) : null));
export const chatStatusAtom = atom((get) => get(viewedRunAtom)?.status ?? 'idle');
/** The turn that was asked here last. It changes when its answer is settled, not with every word of it. */
export const streamedTurnAtom = selectAtom(
  viewedRunAtom,
  (run) =>
    run && {
      userMessage: run.userMessage,
      storedBefore: run.storedBefore,
      aiMessage: run.status === 'idle' ? run.aiMessage : null,
    },
  (one, other) => one?.userMessage === other?.userMessage && one?.aiMessage === other?.aiMessage,
);

export function getRun(conversationId: string): ChatRun | undefined {
  return pageStore.get(chatRunsAtom).get(conversationId);
}

export function setRun(conversationId: string, run: ChatRun): void {
  pageStore.set(chatRunsAtom, (runs) => new Map(runs).set(conversationId, run));
}

export function updateRun(conversationId: string, changes: Partial<ChatRun>): void {
  const run = getRun(conversationId);
  if (run) setRun(conversationId, { ...run, ...changes });
}

/** From here on the conversation's history tells all. */
export function clearRun(conversationId: string): void {
  pageStore.set(chatRunsAtom, (runs) => new Map([...runs].filter(([id]) => id !== conversationId)));
}

export function isLive(run: ChatRun | undefined): boolean {
  return run !== undefined && run.status !== 'idle';
}
