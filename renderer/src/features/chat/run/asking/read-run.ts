import { rendererApiClient } from '#renderer/shared/account/api-client.ts';
import type { RunEvent, RunRequest } from '#shared/service-api/runs.ts';
import { getTask } from '../../conversations/conversation-api.ts';
import { AnswerWriter } from '../answer-writer.ts';
import { updateRun } from '../chat-runs.ts';
import { isAtWork } from '../conversation-tasks.ts';
import { tell } from '../run-callbacks.ts';
import { runTool } from '../tool-executors.ts';
import { removeWaiting } from '../waiting/waiting-questions.ts';

/** After this time without an event, the connection may be broken without an error. */
const SILENCE_MS = 30_000;

type LastEvent = Extract<RunEvent, { type: 'completed' | 'error' }>;

interface RunReading {
  conversationId: string;
  request: RunRequest;
  /** Gets each event first. Returns true if the answer should not get it. */
  handleEvent(event: RunEvent): boolean;
  signal: AbortSignal;
}

/**
 * Sends a question and writes the answer as it arrives. Resolves to undefined if the stream ends before the answer is
 * complete.
 */
export async function readRun(reading: RunReading): Promise<LastEvent | undefined> {
  const { conversationId, request, handleEvent } = reading;
  const silent = new AbortController();
  const signal = AbortSignal.any([reading.signal, silent.signal]);
  const writer = new AnswerWriter(conversationId);
  let taskId: string | undefined;
  let hasBegun = false;
  const checkRun = async () => {
    const goesOn = taskId !== undefined && isAtWork(await getTask(taskId).catch(() => undefined));
    if (!goesOn) silent.abort();
  };
  let silence = setInterval(checkRun, SILENCE_MS);
  try {
    const path = `/core/conversations/${conversationId}/runs`;
    for await (const event of await rendererApiClient.postAndGetSSE<RunEvent>(path, request, signal)) {
      clearInterval(silence);
      silence = setInterval(checkRun, SILENCE_MS);
      if (event.type === 'run_started') {
        taskId = event.task_id;
        updateRun(conversationId, { taskId });
        removeWaiting(request.question_id);
      } else if (event.type === 'queue') {
        // The time in the queue doesn't count as time for the answer.
        updateRun(conversationId, { queue: event.queue ?? undefined, startedAt: Date.now() });
      } else if (!hasBegun) {
        hasBegun = true;
        updateRun(conversationId, { status: 'streaming' });
        tell('onStreamStart', conversationId);
      }
      if (handleEvent(event)) continue;
      if (event.type === 'tool_call') void runTool(event);
      writer.add(event);
      if (event.type === 'completed' || event.type === 'error') return event;
    }
    return undefined;
  } finally {
    clearInterval(silence);
    writer.flush();
  }
}
