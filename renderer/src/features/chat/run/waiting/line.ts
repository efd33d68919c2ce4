import { knownMessages } from '../../conversations/conversation-api.ts';
import { getRun } from '../chat-runs.ts';
import { holdsQuestion } from '../holds-question.ts';
import { waitingIn } from './waiting-questions.ts';

/**
 * Whether waiting questions have to go on waiting although nothing is being answered: the agent has asked something
 * back, to which the next message is the reply, or a question before them did not get through.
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
