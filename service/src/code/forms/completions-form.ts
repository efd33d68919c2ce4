import { z } from 'zod';
import { type Entry, type ModelCall, turnsOf } from '../dialogue.ts';
import type { AnswerForm, Send } from './answer-form.ts';

const Content = z.union([
  z.string(),
  z.null().transform(() => ''),
  z
    .array(z.object({ text: z.string().default('') }))
    .transform((parts) => parts.map(({ text }) => text).join('\n')),
]);

const Message = z.object({
  role: z.string(),
  content: Content.default(''),
  tool_call_id: z.string().default(''),
  tool_calls: z
    .array(z.object({ id: z.string(), function: z.object({ name: z.string(), arguments: z.string() }) }))
    .default([]),
});

/** The form of `POST /chat/completions`. */
export const CompletionsRequest = z
  .object({
    model: z.string(),
    tools: z.array(z.unknown()).default([]),
    messages: z.array(Message),
  })
  .transform(({ model, tools, messages }): ModelCall => {
    const system = messages.filter(({ role }) => role === 'system' || role === 'developer');
    return {
      model,
      instructions: system.map(({ content }) => content).join('\n'),
      hasTools: tools.length > 0,
      turns: turnsOf(messages.flatMap(entriesOf)),
    };
  });

function entriesOf({ role, content, tool_call_id, tool_calls }: z.output<typeof Message>): Entry[] {
  if (role === 'user') return [{ kind: 'prompt', text: content }];
  if (role === 'tool') return [{ kind: 'result', id: tool_call_id, text: content }];
  return tool_calls.map(({ id, function: { name, arguments: input } }) => ({
    kind: 'call',
    call: { id, name, input: JSON.parse(input || '{}') },
  }));
}

/** The stream that such a request is answered with. */
export function completionsAnswer(send: Send, model: string): AnswerForm {
  const id = `chatcmpl-${crypto.randomUUID()}`;
  const chunk = (delta: object, finish_reason: string | null = null, more: object = {}) =>
    send(
      JSON.stringify({
        id,
        object: 'chat.completion.chunk',
        created: Math.floor(Date.now() / 1000),
        model,
        choices: [{ index: 0, delta, finish_reason }],
        ...more,
      }),
    );
  let index = 0;
  return {
    begin: () => chunk({ role: 'assistant' }),
    say: (content) => chunk({ content }),
    think: (reasoning_content) => chunk({ reasoning_content }),
    call: ({ id, name, input }) =>
      chunk({
        tool_calls: [
          { index: index++, id, type: 'function', function: { name, arguments: JSON.stringify(input) } },
        ],
      }),
    async end({ inputTokens, outputTokens, calls }) {
      const usage = {
        prompt_tokens: inputTokens,
        completion_tokens: outputTokens,
        total_tokens: inputTokens + outputTokens,
      };
      await chunk({}, calls ? 'tool_calls' : 'stop', { usage });
      await send('[DONE]');
    },
  };
}
