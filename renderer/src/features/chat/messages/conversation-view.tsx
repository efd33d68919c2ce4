/*
 * Connects the viewed conversation to its display. The viewed id selects the history to load; the
 * history, the streaming id and the chat status go to the state machine, whose state
 * ConversationBody turns into a view. The handlers for citations, links and answers are created
 * here and passed down with it.
 */
import { useAtomValue } from 'jotai';
import { useEffect, useMemo, useState } from 'react';
import { composers } from '#renderer/features/composer/composer.ts';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { openExternalLink } from '#renderer/shared/links/open-external-link.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { APIError } from '#shared/http/api-error.ts';
import { DocumentHighlighter } from '../citations/document-highlighter.ts';
import { openReference } from '../citations/open-reference.ts';
import { useGetConversation } from '../conversations/conversation-api.ts';
import { useStreamPlugins } from '../recovery/use-stream-plugins.ts';
import { chatSubmissionService } from '../run/asking/chat-submission-service.ts';
import { chatStatusAtom, streamingChatIdAtom } from '../run/chat-runs.ts';
import { ConversationBody } from './conversation-body.tsx';
import type { AiMessageHandlers } from './message-pair-view.tsx';
import { useMessageListMachine } from './use-message-list-machine.ts';

export function ConversationView() {
  const viewingChatId = useAtomValue(viewingChatIdAtom);
  const streamingChatId = useAtomValue(streamingChatIdAtom);
  const chatStatus = useAtomValue(chatStatusAtom);
  const { data, error, isLoadingError, isFetching, refetch } = useGetConversation({ id: viewingChatId });
  useStreamPlugins(viewingChatId);

  const { state } = useMessageListMachine({
    viewingChatId,
    streamingChatId,
    chatStatus,
    data,
    // Only an error if nothing was loaded before: a loaded conversation stays on view.
    isHistoryError: isLoadingError,
  });

  // The conversation was deleted, for instance in another window.
  const isGone = isLoadingError && error instanceof APIError && error.status === 404;
  // Changing the store belongs in an effect, not in rendering. Once the id is null, the view no
  // longer points to the conversation that answered 404.
  useEffect(() => {
    if (isGone) pageStore.set(viewingChatIdAtom, null);
  }, [isGone]);

  // Other windows and scheduled runs may have added messages.
  useEffect(() => {
    // Runs on mount and whenever another conversation is viewed. A new chat has the id null and
    // nothing to fetch.
    if (viewingChatId !== null) void refetch();
  }, [viewingChatId, refetch]);

  // The initialiser runs once per mount, so all citations opened from this view share one
  // highlighter, even across conversations.
  const [highlighter] = useState(() => new DocumentHighlighter());
  // Memoised so that the handlers keep their identity while an answer streams in. They change with
  // the viewed id, which onRefButtonClick needs to open a citation in the right conversation.
  const aiMessageHandlers = useMemo<AiMessageHandlers>(
    () => ({
      onRefButtonClick: (citation, number) =>
        void openReference(highlighter, { conversationId: viewingChatId, citation, number }),
      onExternalLinkClick: (url) => void openExternalLink(url),
      onAnswer: (content) => {
        // Asks for focus in the chat window's field, then sends the content as a question of its
        // own, without files or images and without touching the composer's text.
        composers.chatWindow.requestFocus();
        chatSubmissionService.ask({ content, files: [], images: [] });
      },
    }),
    [highlighter, viewingChatId],
  );

  return (
    <ConversationBody
      viewingChatId={viewingChatId}
      machine={state}
      messageHistory={data?.messages}
      aiMessageHandlers={aiMessageHandlers}
      onRetryHistory={() => void refetch()}
      isRetryingHistory={isFetching}
    />
  );
}
