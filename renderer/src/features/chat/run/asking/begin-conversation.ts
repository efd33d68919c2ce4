import { areaLog } from '#shared/log/area-log.ts';
import { createConversation, setKnownMessages } from '../../conversations/conversation-api.ts';
import { setConversationOptions } from '../../models/model-choice.ts';
import { newChatId, type Question, requestRun, setRun, settleRun } from '../chat-runs.ts';
import { errorTypeOf } from './run-question.ts';

const log = areaLog('CHAT');

/**
 * Creates a conversation for a question and returns its id. If that fails, the question stays on view with the error.
 */
export async function beginConversation(
  projectId: number,
  question: Question,
  signal: AbortSignal,
): Promise<string | undefined> {
  const newId = newChatId(projectId);
  setRun(newId, { ...requestRun(question, 0), projectId });
  try {
    const conversationId = await createConversation(projectId, signal);
    const { model } = question;
    if (model) setConversationOptions({ conversationId, options: { model } });
    setKnownMessages(conversationId, []);
    return conversationId;
  } catch (error) {
    log.error('채팅 생성 실패', error);
    const errorType = signal.aborted ? 'aborted' : errorTypeOf(error);
    // Without a conversation there is no answer to look for, so the question just counts as not sent.
    settleRun(newId, 'idle', errorType === 'checking' ? 'network' : errorType);
    return undefined;
  }
}
