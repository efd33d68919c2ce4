import { atom } from 'jotai';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import type { QueuePlace, Task, TaskStatus } from '#shared/service-api/runs.ts';

export interface ConversationTask {
  readonly taskId: string;
  readonly status: TaskStatus;
  readonly kind: string;
  readonly error?: string;
  /** The place in the service's queue, if the task has not started yet. */
  readonly queue?: QueuePlace;
}

/** The service's tasks for conversations whose answers don't stream to this page. */
export const conversationTasksAtom = atom<ReadonlyMap<string, ConversationTask>>(new Map());

export const viewedTaskAtom = atom((get) => get(conversationTasksAtom).get(get(viewingChatIdAtom) ?? ''));

/** The id of the toast that is shown from a request to stop until its result. */
export const chatCancelToastId = (conversationId: string) => `chat-cancel-${conversationId}`;

export function isAtWork(task: { status: TaskStatus } | undefined | null): boolean {
  return task?.status === 'running' || task?.status === 'canceling';
}

/** Sets the task of a conversation, or removes it. */
export function recordTask(conversationId: string, task?: ConversationTask): void {
  pageStore.set(conversationTasksAtom, (tasks) => {
    const others = [...tasks].filter(([id]) => id !== conversationId);
    return new Map(task ? [...others, [conversationId, task]] : others);
  });
}

export function readTask({ task_id: taskId, status, kind, error, queue }: Task): ConversationTask {
  return { taskId, status, kind, error, queue };
}
