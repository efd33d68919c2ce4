import { useMachine } from '@xstate/react';
import { useLayoutEffect } from 'react';
import type { Conversation } from '#shared/service-api/conversations.ts';
import type { ChatStatus } from '../run/chat-runs.ts';
import { registerCallbacks, unregisterCallbacks } from '../run/run-callbacks.ts';
import { messageListMachine } from './message-list-machine.ts';

interface MachineOptions {
  viewingChatId: string | null;
  streamingChatId: string | null;
  chatStatus: ChatStatus;
  /** The conversation, once it has been loaded. */
  data: Conversation | undefined;
  isHistoryError: boolean;
}

/**
 * Runs the state machine of the message list. The order of the effects matters: first the callbacks, then the change of
 * the conversation, then its state.
 */
export function useMessageListMachine({
  viewingChatId,
  streamingChatId,
  chatStatus,
  data,
  isHistoryError,
}: MachineOptions) {
  const [state, send] = useMachine(messageListMachine);

  useLayoutEffect(() => {
    const forward = (type: 'SEND_MESSAGE' | 'STREAM_START' | 'STREAM_COMPLETE' | 'STREAM_ERROR') => {
      return (conversationId?: string) => {
        if (conversationId === undefined || conversationId === viewingChatId) send({ type });
      };
    };
    registerCallbacks({
      onStreamRequest: forward('SEND_MESSAGE'),
      onStreamStart: forward('STREAM_START'),
      onStreamComplete: forward('STREAM_COMPLETE'),
      onStreamError: forward('STREAM_ERROR'),
    });
    return unregisterCallbacks;
  }, [viewingChatId, send]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: sent whenever the conversation changes.
  useLayoutEffect(() => send({ type: 'CHAT_CHANGED' }), [viewingChatId, send]);

  const isKnown = viewingChatId === null || data !== undefined || isHistoryError;
  const isEmpty = viewingChatId === null || data?.messages.length === 0;
  const isError = viewingChatId !== null && isHistoryError;
  useLayoutEffect(() => {
    if (isKnown) send({ type: 'RESOLVE', viewingChatId, streamingChatId, chatStatus, isEmpty, isError });
  }, [isKnown, isEmpty, isError, viewingChatId, streamingChatId, chatStatus, send]);

  return { state, send };
}
