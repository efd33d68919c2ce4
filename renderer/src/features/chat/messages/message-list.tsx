import { useAtomValue } from 'jotai';
import { useMemo } from 'react';
import type { Message } from '#shared/service-api/conversations.ts';
import { streamedTurnAtom } from '../run/chat-runs.ts';
import { JumpToEnd } from '../scrolling/jump-to-end.tsx';
import { useBackfill } from '../scrolling/use-backfill.ts';
import { useFollowBottomScroll } from '../scrolling/use-follow-bottom-scroll.ts';
import { latestCitations, useAccumulatedSearchResults } from '../turns/accumulated-search-results.ts';
import {
  askUserAnswers,
  dropDuplicateStreamingPair,
  isOvertaken,
  type MessagePair,
  pairMessages,
} from '../turns/message-pairs.ts';
import styles from './message-list.module.css';
import type { AiMessageHandlers } from './message-pair-view.tsx';
import { TurnView } from './turn-view.tsx';

interface MessageListProps {
  viewingChatId: string;
  messages: readonly Message[];
  /** Whether an answer is expected or being written. */
  isActive: boolean;
  aiMessageHandlers: AiMessageHandlers;
}

const unanswered: MessagePair = { userMessage: null, aiMessage: null };

/** The turns of a conversation. The last one may still be streaming. */
export function MessageList({ viewingChatId, messages, isActive, aiMessageHandlers }: MessageListProps) {
  const turn = useAtomValue(streamedTurnAtom);
  const { containerRef, showJump, scrollToBottom } = useFollowBottomScroll({
    viewingChatId,
    isActive,
    streamingUserMessage: turn?.userMessage,
  });

  const pairs = useMemo(() => pairMessages(messages), [messages]);
  const citations = useAccumulatedSearchResults(pairs);
  const streamed = turn && !isOvertaken(messages, turn) ? turn : null;
  const stored = useMemo(() => dropDuplicateStreamingPair(pairs, streamed), [pairs, streamed]);
  const shown = streamed ? [...stored, unanswered] : stored;
  const first = useBackfill(shown.length, containerRef);
  const places = useMemo(() => new Map(messages.map((message, i) => [message, i])), [messages]);
  const answers = askUserAnswers(stored, streamed?.userMessage.content);

  return (
    <div className={styles.frame}>
      <div ref={containerRef} className={styles.list}>
        {shown.slice(first).map((pair, offset) => {
          // The index is a stable key: turns are only added at the end, and a streamed turn keeps its position when it
          // is stored.
          const i = first + offset;
          const answer = pairs[i]?.aiMessage;
          return (
            <TurnView
              key={i}
              conversationId={viewingChatId}
              pair={pair}
              isStreamed={pair === unanswered}
              isLast={i === shown.length - 1}
              aiMessageHandlers={aiMessageHandlers}
              citations={pair === unanswered ? latestCitations(citations.slice(0, i)) : citations[i]}
              askUserAnswer={answers[i]}
              messagePlace={answer ? places.get(answer) : undefined}
            />
          );
        })}
      </div>
      {showJump && <JumpToEnd onClick={scrollToBottom} />}
    </div>
  );
}
