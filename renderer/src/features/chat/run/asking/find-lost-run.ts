import { areaLog } from '#shared/log/area-log.ts';
import { getActiveTask, refetchConversation } from '../../conversations/conversation-api.ts';
import type { AnswerError } from '../answer.ts';
import type { ChatRun } from '../chat-runs.ts';
import { isAtWork, readTask, recordTask } from '../conversation-tasks.ts';
import { holdsQuestion } from '../holds-question.ts';

const log = areaLog('CHAT');

const TRIES = 4;
const PAUSE_MS = 2000;

/**
 * Finds out what happened to a question after its connection failed. "stored": the conversation contains the answer.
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
      log.warn('끊긴 응답 확인 실패', error);
    }
    if (tried === TRIES) break;
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
  }
  if (signal.aborted) return 'aborted';
  if (!run.taskId) return 'network';
  // The service can't be reached, but it had started the answer, which continues even after a restart. The recorded
  // task is followed when the conversation is opened.
  recordTask(conversationId, { taskId: run.taskId, status: 'running', kind: 'chat' });
  return 'lost';
}
