import { atom } from 'jotai';
import { selectAtom } from 'jotai/utils';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { askedMessage } from '#shared/service-api/asked-message.ts';
import type { Message } from '#shared/service-api/conversations.ts';
import type { QueuePlace, RunRequest } from '#shared/service-api/runs.ts';
import { type AnswerError, emptyAnswer, type StreamingAnswer } from './answer.ts';

/** "request": sent, no answer yet; "syncing": the answer is complete, but not read back yet. */
export type ChatStatus = 'request' | 'streaming' | 'syncing' | 'idle';

/** What is asked. The tools that this machine offers are told when it is sent. */
export type Question = Omit<RunRequest, 'client_tools'>;

/** A question of this page and its answer, from the moment it is sent. */
export interface ChatRun {
  readonly status: ChatStatus;
  readonly request: Question;
  readonly userMessage: Message;
  readonly aiMessage: StreamingAnswer;
  /** The messages that the conversation held when the question was asked. */
  readonly storedBefore: number;
  /** Known once the service has begun. */
  readonly taskId?: string;
  readonly isCanceling?: boolean;
  /** Why the service has not begun to answer yet. */
  readonly queue?: QueuePlace;
  readonly startedAt: number;
  /** Where its conversation is to begin, as long as the service has not begun it. */
  readonly projectId?: number;
}

/** Stands for the conversation that a project's next first question begins. */
export const newChatId = (projectId: number | null) => `new:${projectId}`;

/** The last run of each conversation that this page has asked in, and of those that are yet to begin. */
export const chatRunsAtom = atom<ReadonlyMap<string, ChatRun>>(new Map());

export const viewedRunIdAtom = atom((get) => get(viewingChatIdAtom) ?? newChatId(get(projectIdAtom)));
export const viewedRunAtom = atom((get) => get(chatRunsAtom).get(get(viewedRunIdAtom)));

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

/** The service may never have heard of what ended so. */
const unsentErrors: readonly (AnswerError | undefined)[] = ['network', 'signed_out'];

/** The question on view that did not get through. */
export const unsentQuestionAtom = atom((get) => {
  const run = get(viewedRunAtom);
  return unsentErrors.includes(run?.aiMessage.errorType) ? run?.userMessage.content : undefined;
});

/** A question that is on its way. */
export function requestRun(request: Question, storedBefore: number): ChatRun {
  return {
    status: 'request',
    request,
    userMessage: askedMessage(request),
    aiMessage: emptyAnswer,
    storedBefore,
    startedAt: Date.now(),
  };
}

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

/** Tells how far an answer has come to its end, and what kept it from being complete. */
export function settleRun(conversationId: string, status: ChatStatus, errorType?: AnswerError): void {
  const run = getRun(conversationId);
  if (!run) return;
  const { duration_ms = Date.now() - run.startedAt } = run.aiMessage;
  updateRun(conversationId, { status, aiMessage: { ...run.aiMessage, duration_ms, errorType } });
}

/** From here on the conversation's history tells all. */
export function clearRun(conversationId: string): void {
  pageStore.set(chatRunsAtom, (runs) => new Map([...runs].filter(([id]) => id !== conversationId)));
}

export function isLive(run: ChatRun | undefined): boolean {
  return run !== undefined && run.status !== 'idle';
}
