/*
 * Chooses what fills the message area from the machine's state: the error, the skeleton, the empty
 * state or the message list. The checks run in that order and the first match wins. The list's
 * code loads separately, so until it arrives the question just asked stands in for it, or the
 * skeleton if there is none.
 */
import { useAtomValue } from 'jotai';
import { Suspense } from 'react';
import type { StateFrom } from 'xstate';
import { loadLater } from '#renderer/shared/load-later.tsx';
import type { Message } from '#shared/service-api/conversations.ts';
import { chatStatusAtom, streamedTurnAtom, viewedRunIdAtom } from '../run/chat-runs.ts';
import { AskedQuestion } from './asked-question.tsx';
import { ChatEmptyState } from './chat-empty-state.tsx';
import { MessageListError } from './message-list-error.tsx';
import type { messageListMachine } from './message-list-machine.ts';
import { MessageListSkeleton } from './message-list-skeleton.tsx';
import type { AiMessageHandlers } from './message-pair-view.tsx';

interface ConversationBodyProps {
  viewingChatId: string | null;
  machine: StateFrom<typeof messageListMachine>;
  messageHistory: readonly Message[] | undefined;
  aiMessageHandlers: AiMessageHandlers;
  onRetryHistory(): void;
  isRetryingHistory: boolean;
}

/**
 * Shared constant, so that a missing history gives the list the same array on each render instead
 * of a new one.
 */
const none: readonly Message[] = [];

/** Loaded separately, because it includes all the code for showing answers. */
export const MessageList = loadLater(async () => (await import('./message-list.tsx')).MessageList);

export function ConversationBody({
  viewingChatId,
  machine,
  messageHistory = none,
  aiMessageHandlers,
  onRetryHistory,
  isRetryingHistory,
}: ConversationBodyProps) {
  const runId = useAtomValue(viewedRunIdAtom);
  const asked = useAtomValue(streamedTurnAtom)?.userMessage;
  const isUnderWay = useAtomValue(chatStatusAtom) !== 'idle';
  // A new conversation has no id yet, so the machine can still say it is empty although a question
  // was asked. This keeps the empty state from covering that question, and below it makes the list
  // active while the status is not idle.
  const isFirstQuestion = viewingChatId === null && asked !== undefined;
  if (machine.matches('historyError')) {
    return <MessageListError onRetry={onRetryHistory} isRetrying={isRetryingHistory} />;
  }
  if (machine.matches('historyLoading')) return <MessageListSkeleton />;
  if (machine.matches({ idle: 'empty' }) && !isFirstQuestion) return <ChatEmptyState />;
  return (
    <Suspense fallback={asked ? <AskedQuestion {...asked} /> : <MessageListSkeleton />}>
      <MessageList
        viewingChatId={runId}
        messages={messageHistory}
        isActive={
          machine.matches('streaming') ||
          machine.matches('streamRequesting') ||
          (isFirstQuestion && isUnderWay)
        }
        aiMessageHandlers={aiMessageHandlers}
      />
    </Suspense>
  );
}
