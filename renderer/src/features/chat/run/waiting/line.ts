import { knownMessages } from '../../conversations/conversation-api.ts';
import { getRun } from '../chat-runs.ts';
import { holdsQuestion } from '../holds-question.ts';
import { waitingIn } from './waiting-questions.ts';

/**
 * Whether waiting questions must keep waiting although no answer is running. This is so if the agent has asked the user
 * something, because the next message counts as the reply, or if an earlier question could not be sent.
 */
export function isLineHeld(runId: string): boolean {
  const run = getRun(runId);
  const messages = knownMessages(runId);
  if (messages.at(-1)?.ask_user) return true;
  const error = run?.aiMessage.errorType;
  if (!run || !error || error === 'aborted') return false;
  const isWaiting = waitingIn(runId).some(({ id }) => id === run.request.question_id);
  return !isWaiting && !holdsQuestion(messages, run.request, run.storedBefore);
}
