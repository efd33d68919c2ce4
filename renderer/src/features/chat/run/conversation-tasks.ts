import { atom } from 'jotai';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import type { QueuePlace, Task, TaskStatus } from '#shared/service-api/runs.ts';

export interface ConversationTask {
  readonly taskId: string;
  readonly status: TaskStatus;
  readonly kind: string;
  readonly error?: string;
  /** Why it has not begun yet. */
  readonly queue?: QueuePlace;
}

/** What is known of the service's work on conversations whose answers don't stream into this page. */
export const conversationTasksAtom = atom<ReadonlyMap<string, ConversationTask>>(new Map());

export const viewedTaskAtom = atom((get) => get(conversationTasksAtom).get(get(viewingChatIdAtom) ?? ''));

/** The notice of a stop that was asked for, until it is known how that ended. */
export const chatCancelToastId = (conversationId: string) => `chat-cancel-${conversationId}`;

export function isAtWork(task: { status: TaskStatus } | undefined | null): boolean {
  return task?.status === 'running' || task?.status === 'canceling';
}

/** Nothing when the service works on none, which leaves nothing to remember. */
export function recordTask(conversationId: string, task?: ConversationTask): void {
  pageStore.set(conversationTasksAtom, (tasks) => {
    const others = [...tasks].filter(([id]) => id !== conversationId);
    return new Map(task ? [...others, [conversationId, task]] : others);
  });
}

export function readTask({ task_id: taskId, status, kind, error, queue }: Task): ConversationTask {
  return { taskId, status, kind, error, queue };
}
