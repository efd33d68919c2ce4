import { useEffect } from 'react';
import { CanvasStreamPlugin } from '#renderer/features/canvas/canvas-stream-plugin.ts';
import { CanvasTaskCompletionPlugin } from '#renderer/features/canvas/canvas-task-completion-plugin.ts';
import { isCanvasListed } from '../conversations/conversation-api.ts';
import { announceFollowedAnswer } from '../notifications/announce-answers.ts';
import { registerStreamPlugin } from '../run/stream-plugins.ts';
import { watchTask } from './watch-task.ts';

const canvasStreamPlugin = new CanvasStreamPlugin(isCanvasListed);
const taskPlugins = [new CanvasTaskCompletionPlugin(), announceFollowedAnswer];

/** Connects canvases to the runs of the chat, and follows answers that don't stream to this page. */
export function useStreamPlugins(conversationId: string | null): void {
  useEffect(() => registerStreamPlugin(canvasStreamPlugin), []);
  useEffect(() => {
    if (conversationId === null) return;
    let stop = watchTask(conversationId, taskPlugins);
    // Another window may have asked a question in the meantime.
    const lookAgain = () => {
      stop();
      stop = watchTask(conversationId, taskPlugins);
    };
    window.addEventListener('focus', lookAgain);
    return () => {
      window.removeEventListener('focus', lookAgain);
      stop();
    };
  }, [conversationId]);
}
