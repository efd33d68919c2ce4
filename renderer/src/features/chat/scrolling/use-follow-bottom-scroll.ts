import { useCallback, useLayoutEffect, useRef, useState } from 'react';
import { BottomFollower } from './bottom-follower.ts';

interface FollowOptions {
  viewingChatId: string | null;
  /** Whether an answer is expected or being written. */
  isActive: boolean;
  /** The question that is being answered. A new one scrolls to its turn. */
  streamingUserMessage: object | undefined;
}

/** Keeps the end of the message list in view. Attach `containerRef` to the element that scrolls. */
export function useFollowBottomScroll({ viewingChatId, isActive, streamingUserMessage }: FollowOptions) {
  const containerRef = useRef<HTMLDivElement>(null);
  const followerRef = useRef<BottomFollower>(undefined);
  const [showJump, setShowJump] = useState(false);

  useLayoutEffect(() => {
    if (!containerRef.current) return;
    const follower = new BottomFollower(containerRef.current, setShowJump);
    followerRef.current = follower;
    return () => follower.dispose();
  }, []);

  useLayoutEffect(() => followerRef.current?.setActive(isActive), [isActive]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each conversation opens at its last turn.
  useLayoutEffect(() => followerRef.current?.showLastChild(), [viewingChatId]);
  useLayoutEffect(() => {
    if (streamingUserMessage) followerRef.current?.showLastChild();
  }, [streamingUserMessage]);

  const scrollToBottom = useCallback(() => followerRef.current?.scrollToBottom(), []);
  return { containerRef, showJump, scrollToBottom };
}
