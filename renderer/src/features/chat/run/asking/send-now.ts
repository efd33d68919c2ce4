import { pageStore } from '#renderer/shared/page-store.ts';
import { areaLog } from '#shared/log/area-log.ts';
import { addToAnswer, knownMessages } from '../../conversations/conversation-api.ts';
import { getRun, isLive } from '../chat-runs.ts';
import { conversationTasksAtom } from '../conversation-tasks.ts';
import { updateWaiting, type WaitingQuestion } from '../waiting/waiting-questions.ts';
import { chatSubmissionService } from './chat-submission-service.ts';

const log = areaLog('CHAT');

/** A running answer can take only text and documents, so other questions must wait until it has ended. */
export function canSendNow({ runId, question }: WaitingQuestion): boolean {
  const { images, selected_content, file_target } = question;
  const hasMore = images.length > 0 || selected_content !== undefined || file_target !== undefined;
  return !hasMore || !chatSubmissionService.isBusy(runId);
}

/** Adds a waiting question to the running answer, or asks it at once if there is none. */
export async function sendNow(waiting: WaitingQuestion): Promise<void> {
  const { id, runId, question } = waiting;
  if (!chatSubmissionService.isBusy(runId)) {
    updateWaiting(id, { sentAfter: knownMessages(runId).length });
    return chatSubmissionService.send(waiting);
  }
  updateWaiting(id, { state: 'pending' });
  const run = getRun(runId);
  const taskId = isLive(run) ? run?.taskId : pageStore.get(conversationTasksAtom).get(runId)?.taskId;
  try {
    if (taskId === undefined) throw new Error('The answer has not begun');
    const { content, files } = question;
    await addToAnswer(taskId, { question_id: id, content, ...(files.length > 0 && { files }) });
  } catch (error) {
    log.warn('답변 중 메시지 전송 실패', error);
    updateWaiting(id, { state: 'failed' });
  }
}
