import type { Message } from '#shared/service-api/conversations.ts';
import type { RunEvent, RunRequest, ToolCall } from '#shared/service-api/runs.ts';
import type { TestClient } from './test-client.ts';

export interface TimedAnswer {
  message: Message;
  /** From the question to the first word of the answer. */
  firstWordMs: number;
}

/** Asks in a new conversation, one question after the other, and waits for the whole answer to the last. */
export async function askQuestion(
  client: TestClient,
  projectId: number,
  ...questions: string[]
): Promise<TimedAnswer> {
  const { id } = (await client.post('/core/conversations', { project_id: projectId })).body;
  for (const question of questions.slice(0, -1)) await askIn(client, id, question);
  return askIn(client, id, questions.at(-1) ?? '');
}

/** Asks in a conversation that is there already. */
export function askIn(
  client: TestClient,
  conversation: number,
  content: string,
  more: Partial<RunRequest> = {},
): Promise<TimedAnswer> {
  return askWithTools(client, conversation, { content, client_tools: {}, ...more }, () => undefined);
}

export interface AnswerWithTools extends TimedAnswer {
  calls: Pick<ToolCall, 'tool_name' | 'input'>[];
}

/** Also answers the calls of tools: `runTool` stands in for the application and returns the result of a call. */
export async function askWithTools(
  client: TestClient,
  conversation: number,
  question: Pick<RunRequest, 'content' | 'client_tools'> & Partial<RunRequest>,
  runTool: (call: ToolCall) => unknown,
): Promise<AnswerWithTools> {
  const start = performance.now();
  const body = JSON.stringify({ files: [], images: [], language: 'en', ...question });
  const response = await client.fetch(`/core/conversations/${conversation}/runs`, { method: 'POST', body });
  let firstWordMs: number | undefined;
  const calls: AnswerWithTools['calls'] = [];
  for await (const event of eventsIn(response)) {
    if (event.type === 'delta') firstWordMs ??= performance.now() - start;
    if (event.type === 'completed') return { message: event.message, calls, firstWordMs: firstWordMs ?? 0 };
    if (event.type === 'error') throw new Error(event.message);
    if (event.type !== 'tool_call') continue;
    const { tool_name, input, task_id, call_id } = event;
    calls.push({ tool_name, input });
    const result = await runTool(event);
    await client.post(`/core/tasks/${task_id}/tool-calls/${call_id}`, { result });
  }
  throw new Error('The answer broke off');
}

export async function* eventsIn(response: Response): AsyncGenerator<RunEvent> {
  let rest = '';
  for await (const text of (response.body ?? new ReadableStream()).pipeThrough(new TextDecoderStream())) {
    const events = (rest + text).split('\n\n');
    rest = events.pop() ?? '';
    for (const event of events) {
      if (event !== 'data: [DONE]') yield JSON.parse(event.replace(/^data: /, ''));
    }
  }
}
