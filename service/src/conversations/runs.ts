import { HTTPException } from 'hono/http-exception';
import type { Citation, Message } from '#shared/service-api/conversations.ts';
import { type RunEvent, RunRequest } from '#shared/service-api/runs.ts';
import type { Database } from '../storage/database.ts';
import type { FullDisk } from '../storage/full-disk.ts';
import { type AnswerNeeds, answerEvents } from './answer-events.ts';
import type { ConversationStore } from './conversation-store.ts';
import type { StoredTask, TaskStore } from './task-store.ts';

interface Needs extends AnswerNeeds {
  database: Database;
  conversations: ConversationStore;
  tasks: TaskStore;
  disk: FullDisk;
}

interface Run {
  stop: AbortController;
  ended: Promise<void>;
}

const endings = {
  completed: undefined,
  canceled: 'The answer was stopped',
  failed: 'The answer could not be finished',
};

type Listener = (event: RunEvent) => void;

/** Answers questions. A run goes on whether or not anybody listens, and begins again after a kill. */
export class Runs {
  readonly #needs: Needs;
  readonly #running = new Map<string, Run>();
  readonly #closing = new AbortController();

  constructor(needs: Needs) {
    this.#needs = needs;
    for (const task of needs.tasks.allActive()) this.follow(task, () => {});
  }

  /** Keeps the question; `follow` answers it. */
  begin(conversationId: number, request: RunRequest): StoredTask {
    const { database, conversations, tasks } = this.#needs;
    return database.transaction(() => {
      const task = tasks.begin(conversationId, request);
      if (!task) throw new HTTPException(409, { message: 'Another answer is still being written' });
      const { content, selected_content } = request;
      conversations.add(conversationId, { role: 'user', content, selected_content });
      return task;
    });
  }

  /** Resolves when the run is over. */
  follow(task: StoredTask, listener: Listener): Promise<void> {
    const stop = new AbortController();
    if (task.status === 'canceling') stop.abort();
    const ended = this.#run(task, stop.signal, listener).finally(() => this.#running.delete(task.id));
    this.#running.set(task.id, { stop, ended });
    return ended;
  }

  cancel(taskId: string): void {
    this.#needs.tasks.markCanceling(taskId);
    this.#running.get(taskId)?.stop.abort();
  }

  /** Ends the conversation's run, if there is one, and waits until it is over. */
  async endIn(conversationId: number): Promise<void> {
    const task = this.#needs.tasks.active(conversationId);
    if (!task) return;
    this.cancel(task.id);
    await this.#running.get(task.id)?.ended;
  }

  /** What is not answered yet begins again at the next start. */
  async close(): Promise<void> {
    this.#closing.abort();
    for (const { stop } of this.#running.values()) stop.abort();
    await Promise.all([...this.#running.values()].map(({ ended }) => ended));
  }

  async #run(task: StoredTask, signal: AbortSignal, listener: Listener): Promise<void> {
    const { database, conversations, tasks, disk } = this.#needs;
    listener({ type: 'run_started', task_id: task.id });
    const message: Message = { role: 'assistant', content: '' };
    const citations: Citation[] = [];
    let failure: unknown;
    try {
      const projectId = conversations.projectOf(task.conversation_id);
      const request = RunRequest.parse(JSON.parse(task.request));
      for await (const event of answerEvents(this.#needs, projectId, request, signal)) {
        signal.throwIfAborted();
        if (event.type === 'delta') message.content += event.content;
        if (event.type === 'citations') citations.push(...event.search_results);
        listener(event);
      }
    } catch (error) {
      failure = error;
    }
    if (this.#closing.signal.aborted) return;

    const status = signal.aborted ? 'canceled' : failure ? 'failed' : 'completed';
    if (status === 'failed') console.error('An answer failed:', failure);
    if (status !== 'completed') message.interrupted = true;
    if (citations.length > 0) message.search_results = citations;
    const keep = () =>
      database.transaction(() => {
        conversations.add(task.conversation_id, message);
        tasks.end(task.id, status, endings[status]);
      });
    try {
      keep();
    } catch (error) {
      if (!disk.isReasonOf(error)) throw error;
      listener({ type: 'error', error_type: 'storage_full', message: 'There is no space left' });
      this.#keepLater(keep).catch(() => {});
      return;
    }
    const error = endings[status];
    listener(error ? { type: 'error', error_type: status, message: error } : { type: 'completed', message });
  }

  /** Ends a run when there is room for its answer. */
  async #keepLater(keep: () => void): Promise<void> {
    const { disk } = this.#needs;
    while (true) {
      await disk.pause(this.#closing.signal);
      try {
        return keep();
      } catch (error) {
        if (!disk.isReasonOf(error)) throw error;
      }
    }
  }
}
