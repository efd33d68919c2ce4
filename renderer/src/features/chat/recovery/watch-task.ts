import { joinStops } from '#renderer/shared/join-stops.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { areaLog } from '#shared/log/area-log.ts';
import type { Task } from '#shared/service-api/runs.ts';
import {
  getActiveTask,
  knownMessages,
  readConversation,
  refetchConversation,
} from '../conversations/conversation-api.ts';
import { followTask, reloadConversation, type TaskCompletionPlugin } from '../run/asking/follow-task.ts';
import { chatRunsAtom, getRun, isLive } from '../run/chat-runs.ts';
import { conversationTasksAtom, isAtWork, readTask, recordTask } from '../run/conversation-tasks.ts';

const log = areaLog('TaskRecovery');

/** How long another window may take to send the question for which it has begun a conversation. */
const FIRST_QUESTION = { looks: 10, pauseMs: 1000 };

/** Follows the service's task for a conversation while its answer doesn't stream to this page. */
export function watchTask(conversationId: string, plugins: readonly TaskCompletionPlugin[]): () => void {
  const left = new AbortController();
  let followedId: string | undefined;
  let stop = new AbortController();
  const update = () => {
    const task = pageStore.get(conversationTasksAtom).get(conversationId);
    const taskId = isAtWork(task) && !isLive(getRun(conversationId)) ? task?.taskId : undefined;
    if (taskId === followedId) return;
    followedId = taskId;
    stop.abort();
    stop = new AbortController();
    if (taskId !== undefined) void followTask(conversationId, taskId, plugins, stop.signal);
  };
  const stops = [
    () => stop.abort(),
    () => left.abort(),
    pageStore.sub(conversationTasksAtom, update),
    pageStore.sub(chatRunsAtom, update),
  ];
  update();
  void findTask(conversationId, left.signal);
  return joinStops(stops);
}

async function findTask(conversationId: string, signal: AbortSignal): Promise<void> {
  try {
    const task = await findBegunTask(conversationId, signal);
    if (signal.aborted || isLive(getRun(conversationId))) return;
    const followed = pageStore.get(conversationTasksAtom).get(conversationId);
    const isNew = task && isAtWork(task) && task.task_id !== followed?.taskId;
    const hasQuestion = knownMessages(conversationId).at(-1)?.role === 'user';
    if (isNew) recordTask(conversationId, readTask(task));
    // The conversation may have been read before the question was stored. Or there is no running task, but the last
    // question has no answer: the task may have ended after the conversation was read.
    if (isNew ? !hasQuestion : !followed && hasQuestion) await reloadConversation(conversationId);
  } catch (error) {
    log.warn('active-task 조회 실패:', error);
  }
}

/** A conversation that another window has just begun is empty until the question arrives. */
async function findBegunTask(conversationId: string, signal: AbortSignal): Promise<Task | null> {
  const { looks, pauseMs } = FIRST_QUESTION;
  for (let look = 1; ; look++) {
    const task = await getActiveTask(conversationId);
    if (task || look === looks) return task;
    const { messages } = await readConversation(conversationId);
    if (messages.length > 0 || getRun(conversationId)) return task;
    await new Promise((resolve) => setTimeout(resolve, pauseMs));
    if (signal.aborted) return null;
    await refetchConversation(conversationId);
  }
}
