import { randomUUID } from 'node:crypto';
import { HTTPException } from 'hono/http-exception';
import type { ToolCallReport } from '#shared/service-api/runs.ts';

/** How long a call waits for the next report of the client, by the state that it reported last. */
const timeLimitsMs = { called: 60_000, running: 5 * 60_000, awaiting_user: 30 * 60_000 };

export type ToolResult = Extract<ToolCallReport, { result: unknown }>['result'];

interface Call {
  taskId: string;
  finish(result: ToolResult): void;
  timer?: NodeJS.Timeout;
  /** When the client began to wait for a decision of its user. */
  askedAt?: number;
  /** How long the user took to decide. */
  userMs: number;
}

/** Calls of tools on users' machines that still wait for their result. */
export class ToolCalls {
  readonly #calls = new Map<string, Call>();

  /** `report` delivers the result. Without any report in time, the result is an error. */
  begin(taskId: string, signal: AbortSignal): { id: string; result: Promise<ToolResult>; userMs(): number } {
    signal.throwIfAborted();
    const id = randomUUID();
    const { promise, resolve, reject } = Promise.withResolvers<ToolResult>();
    const call: Call = { taskId, finish: resolve, userMs: 0 };
    this.#calls.set(id, call);
    this.#wait(call, 'called');
    const stop = () => reject(signal.reason);
    signal.addEventListener('abort', stop);
    const result = promise.finally(() => {
      this.#endWait(call);
      signal.removeEventListener('abort', stop);
      this.#calls.delete(id);
    });
    // A run that was stopped may not await the result any more: the rejection must not count as unhandled.
    result.catch(() => {});
    return { id, result, userMs: () => call.userMs };
  }

  report(taskId: string, callId: string, report: ToolCallReport): void {
    const call = this.#calls.get(callId);
    if (call?.taskId !== taskId) throw new HTTPException(404, { message: 'No such call, or it is over' });
    if ('result' in report) call.finish(report.result);
    else this.#wait(call, report.status);
  }

  /** Whether the user has to decide before the task goes on. */
  isUserAsked(taskId: string): boolean {
    return [...this.#calls.values()].some((call) => call.taskId === taskId && call.askedAt !== undefined);
  }

  #wait(call: Call, state: keyof typeof timeLimitsMs): void {
    this.#endWait(call);
    if (state === 'awaiting_user') call.askedAt = performance.now();
    const silence = { ok: false, error: { code: 'no_answer', message: 'Torvan did not answer' } };
    call.timer = setTimeout(() => call.finish(silence), timeLimitsMs[state]);
  }
  #endWait(call: Call): void {
    clearTimeout(call.timer);
    if (call.askedAt !== undefined) call.userMs += performance.now() - call.askedAt;
    call.askedAt = undefined;
  }
}
