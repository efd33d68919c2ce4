import type { ToolCall } from '#shared/service-api/runs.ts';
import { asMarkdown } from '../answers/answer-text.ts';
import type { RunTexts } from './texts.ts';
import type { ToolCalls, ToolResult } from './tool-calls.ts';
import type { Said, Turn } from './turn.ts';

/** Has a tool run on the user's machine and tells what came of it. */
export async function* toolEvents(
  toolCalls: ToolCalls,
  { taskId, conversationId }: Turn,
  call: Pick<ToolCall, 'tool_name' | 'input'>,
  texts: RunTexts,
  signal: AbortSignal,
): AsyncGenerator<Said> {
  const { id, result } = toolCalls.begin(taskId, signal);
  yield { type: 'tool_call', task_id: taskId, conversation_id: conversationId, call_id: id, ...call };
  yield describe(await result, texts);
}

/** In the tool's own words, where it has some. */
function describe({ ok, result, error }: ToolResult, texts: RunTexts): string {
  const told = ok ? (textIn(result, 'done') ?? textIn(result, 'title')) : textIn(error, 'message');
  return [ok ? texts.done : texts.notDone, ...(told ? [asMarkdown(told)] : [])].join('\n\n');
}

function textIn(record: unknown, field: string): string | undefined {
  const value = record instanceof Object ? (record as Record<string, unknown>)[field] : undefined;
  return typeof value === 'string' && value ? value : undefined;
}
