import { getActiveTask, refetchConversation } from '../conversations/conversation-api.ts';
import type { AnswerError } from './answer.ts';
import type { ChatRun } from './chat-runs.ts';
import { isAtWork, readTask, recordTask } from './conversation-tasks.ts';
import { holdsQuestion } from './holds-question.ts';

const TRIES = 4;
const PAUSE_MS = 2000;

/**
 * Asks the service what became of a question after its connection failed. "stored": it was answered, and the
 * conversation holds the answer.
 */
export async function findLostRun(
  conversationId: string,
  run: ChatRun,
  signal: AbortSignal,
): Promise<AnswerError | 'stored'> {
  for (let tried = 1; !signal.aborted; tried++) {
    try {
      const task = await getActiveTask(conversationId);
      const { messages } = await refetchConversation(conversationId);
      const isStored = holdsQuestion(messages, run.request, run.storedBefore);
      if (!task || !isAtWork(task)) return isStored ? 'stored' : 'network';
      recordTask(conversationId, readTask(task));
      return isStored ? 'lost' : 'busy';
    } catch (error) {
      console.warn('[CHAT] 끊긴 응답 확인 실패', error);
    }
    if (tried === TRIES) break;
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
  }
  if (signal.aborted) return 'aborted';
  if (!run.taskId) return 'network';
  // It had begun, and goes on even through a restart of the service: whoever opens the conversation follows it.
  recordTask(conversationId, { taskId: run.taskId, status: 'running', kind: 'chat' });
  return 'lost';
}
