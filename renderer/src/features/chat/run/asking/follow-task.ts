import i18next from 'i18next';
import { toast } from 'sonner';
import { pageStore } from '#renderer/shared/page-store.ts';
import { APIError } from '#shared/http/api-error.ts';
import { areaLog } from '#shared/log/area-log.ts';
import type { Task } from '#shared/service-api/runs.ts';
import { updateOpenArtifacts } from '../../artifacts/artifact-panels.ts';
import { getTask, knownMessages, refetchConversation } from '../../conversations/conversation-api.ts';
import { clearRun, getRun } from '../chat-runs.ts';
import { markCompleted } from '../conversation-activity.ts';
import { chatCancelToastId, conversationTasksAtom, isAtWork, recordTask } from '../conversation-tasks.ts';

const log = areaLog('TaskRecovery');

/** Called when a task has been completed whose answer didn't stream to this page. */
export interface TaskCompletionPlugin {
  onTaskCompleted(completed: { conversationId: string; task: Task }): Promise<void>;
}

const POLL_INTERVAL_MS = 2000;
const RELOAD_TRIES = 5;

/** The result for a task that the service no longer knows. */
const forgotten = { status: 'failed', kind: 'chat', canvas_id: null, completed_at: null } as const;

/** Checks a task until it has ended, then updates the conversation. */
export async function followTask(
  conversationId: string,
  taskId: string,
  plugins: readonly TaskCompletionPlugin[],
  signal: AbortSignal,
): Promise<void> {
  while (!signal.aborted) {
    const task = await getTask(taskId).catch((error): Task | undefined => {
      log.warn('task polling 실패:', error);
      const isForgotten = error instanceof APIError && error.status === 404;
      return isForgotten ? { ...forgotten, task_id: taskId } : undefined;
    });
    // A task that has ended is always processed completely, even if the conversation is closed meanwhile.
    if (!signal.aborted && task && !isAtWork(task)) return finish(conversationId, task, plugins);
    if (!signal.aborted && task) updatePlace(conversationId, task);
    await pause();
  }
}

/** Updates the task's place in the queue, which changes as others start. */
function updatePlace(conversationId: string, { task_id, queue }: Task): void {
  const recorded = pageStore.get(conversationTasksAtom).get(conversationId);
  if (recorded?.taskId !== task_id || recorded.queue?.position === queue?.position) return;
  recordTask(conversationId, { ...recorded, queue });
}

/**
 * Reads the conversation again. If that succeeds, it replaces an answer whose connection was lost, and open files change to
 * the versions that the answer has created.
 */
export async function reloadConversation(conversationId: string): Promise<void> {
  for (let tried = 1; tried <= RELOAD_TRIES; tried++) {
    try {
      await refetchConversation(conversationId);
      if (getRun(conversationId)?.aiMessage.errorType === 'lost') clearRun(conversationId);
      updateOpenArtifacts(knownMessages(conversationId).at(-1)?.artifacts ?? []);
      return;
    } catch (error) {
      log.warn('대화 다시 읽기 실패:', error);
      await pause();
    }
  }
}

async function finish(
  conversationId: string,
  task: Task,
  plugins: readonly TaskCompletionPlugin[],
): Promise<void> {
  const recorded = pageStore.get(conversationTasksAtom).get(conversationId);
  if (recorded?.status === 'canceling') tellEndOfCanceling(conversationId, task);
  recordTask(conversationId);
  const isCompleted = task.status === 'completed';
  if (isCompleted) markCompleted(conversationId);
  // These steps are independent, and an error in one must not stop the others.
  await Promise.all([
    reloadConversation(conversationId),
    ...(isCompleted ? plugins : []).map((plugin) =>
      plugin
        .onTaskCompleted({ conversationId, task })
        .catch((error) => log.warn('완료 후 작업 실패:', error)),
    ),
  ]);
}

function tellEndOfCanceling(conversationId: string, { status }: Task): void {
  const id = chatCancelToastId(conversationId);
  if (status === 'canceled') toast.success(i18next.t('chat:responseCanceled'), { id });
  else if (status === 'failed') toast.error(i18next.t('chat:cancelRequestFailed'), { id });
  else toast.dismiss(id);
}

function pause(): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, POLL_INTERVAL_MS));
}
