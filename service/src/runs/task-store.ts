import { randomUUID } from 'node:crypto';
import type { CanvasContext } from '#shared/service-api/canvases.ts';
import type { RunRequest, Task } from '#shared/service-api/runs.ts';
import type { Database } from '../storage/database.ts';

/** A scheduled run answers while nobody is there to be asked, a revision is about a place in a canvas. */
export type TaskKind = 'chat' | 'canvas_revision' | 'scheduled_run';

export interface StoredTask {
  id: string;
  conversation_id: number;
  kind: TaskKind;
  status: Task['status'];
  /** The `RunRequest` as JSON, to begin the run again after a kill. */
  request: string;
  error: string | null;
  completed_at: string | null;
  /** The canvas that it changed without being asked about a place there. */
  revised_canvas_id?: number | null;
}

export class TaskStore {
  readonly #sql: Database['sql'];

  constructor({ sql }: Database) {
    this.#sql = sql;
  }

  /** Answers undefined while another run of the conversation goes on. */
  begin(conversationId: number, request: RunRequest, kind: TaskKind): StoredTask | undefined {
    return this.#sql.get<StoredTask>`
      insert into tasks (id, conversation_id, kind, request)
      values (${randomUUID()}, ${conversationId}, ${kind}, ${JSON.stringify(request)})
      on conflict do nothing
      returning *`;
  }

  byId(id: string): StoredTask | undefined {
    return this.#sql.get<StoredTask>`
      select tasks.*, canvas_revisions.canvas_id as revised_canvas_id
      from tasks left join canvas_revisions on task_id = id where id = ${id}`;
  }

  active(conversationId: number): StoredTask | undefined {
    return this.#sql.get`
      select * from tasks where conversation_id = ${conversationId} and status in ('running', 'canceling')` as
      | StoredTask
      | undefined;
  }

  allActive(): StoredTask[] {
    return this.#sql.all<StoredTask>`select * from tasks where status in ('running', 'canceling')`;
  }

  markCanceling(id: string): void {
    this.#sql.run`update tasks set status = 'canceling' where id = ${id} and status = 'running'`;
  }

  end(id: string, status: Task['status'], error?: string): void {
    this.#sql.run`
      update tasks set status = ${status}, error = ${error ?? null}, completed_at = ${new Date().toISOString()}
      where id = ${id}`;
  }
}

/** The task as clients see it. */
export function taskAnswer({ id, status, request, error, completed_at, ...task }: StoredTask): Task {
  const { canvas_context }: { canvas_context?: CanvasContext } = JSON.parse(request);
  const canvas_id = canvas_context?.canvas_id ?? task.revised_canvas_id ?? null;
  const kind = canvas_id === null ? task.kind : 'canvas_revision';
  return { task_id: id, kind, status, canvas_id, error: error ?? undefined, completed_at };
}
