import { z } from 'zod';
import { type Entry, type ModelCall, turnsOf } from '../dialogue.ts';
import type { AnswerForm, Send } from './answer-form.ts';

const TextPart = z.object({ type: z.literal('text'), text: z.string() });
const Texts = z.union([
  z.string().transform((text) => [{ type: 'text' as const, text }]),
  z.array(TextPart.or(z.unknown().transform(() => ({ type: 'text' as const, text: '' })))),
]);

const Part = z.union([
  TextPart,
  z.object({
    type: z.literal('tool_use'),
    id: z.string(),
    name: z.string(),
    input: z.record(z.string(), z.unknown()),
  }),
  z.object({ type: z.literal('tool_result'), tool_use_id: z.string(), content: Texts.default([]) }),
  z.unknown().transform(() => ({ type: 'other' as const })),
]);

/** The form of `POST /messages`. */
export const MessagesRequest = z
  .object({
    model: z.string(),
    system: Texts.default([]),
    tools: z.array(z.unknown()).default([]),
    messages: z.array(
      z.object({
        // What changes of the instructions later on is told among the messages.
        role: z.enum(['user', 'assistant', 'system']),
        content: z.union([z.string().transform((text) => [{ type: 'text' as const, text }]), z.array(Part)]),
      }),
    ),
  })
  .transform(
    ({ model, system, tools, messages }): ModelCall => ({
      model,
      instructions: joined([
        ...system,
        ...messages.filter(isSystem).flatMap(({ content }) => textsOf(content)),
      ]),
      hasTools: tools.length > 0,
      turns: turnsOf(messages.flatMap((message) => (isSystem(message) ? [] : entriesOf(message)))),
    }),
  );

type Message = { role: string; content: readonly z.output<typeof Part>[] };

const isSystem = ({ role }: Message) => role === 'system';
const textsOf = (parts: Message['content']) => parts.filter((part) => part.type === 'text');

function entriesOf({ role, content: parts }: Message): Entry[] {
  const texts = textsOf(parts);
  const others = parts.flatMap((part): Entry[] => {
    if (part.type === 'tool_use') {
      const { id, name, input } = part;
      return [{ kind: 'call', call: { id, name, input } }];
    }
    if (part.type === 'tool_result')
      return [{ kind: 'result', id: part.tool_use_id, text: joined(part.content) }];
    return [];
  });
  if (role === 'assistant' || texts.length === 0) return others;
  return [...others, { kind: 'prompt', text: joined(texts) }];
}

const joined = (parts: readonly { text: string }[]) => parts.map(({ text }) => text).join('\n');

/** The stream that such a request is answered with. */
export function messagesAnswer(send: Send, model: string): AnswerForm {
  const event = (type: string, data: object) => send(JSON.stringify({ type, ...data }), type);
  let index = 0;
  let open: string | undefined;
  const close = async () => {
    if (open) await event('content_block_stop', { index: index++ });
    open = undefined;
  };
  /** Neighbouring pieces of one kind belong to one block. */
  const add = async (kind: string, block: object, delta: object) => {
    if (open !== kind) {
      await close();
      open = kind;
      await event('content_block_start', { index, content_block: block });
    }
    await event('content_block_delta', { index, delta });
  };
  return {
    begin: (inputTokens) =>
      event('message_start', {
        message: {
          id: `msg_${crypto.randomUUID()}`,
          type: 'message',
          role: 'assistant',
          model,
          content: [],
          stop_reason: null,
          usage: { input_tokens: inputTokens, output_tokens: 1 },
        },
      }),
    say: (text) => add('text', { type: 'text', text: '' }, { type: 'text_delta', text }),
    think: (thinking) =>
      add(
        'thinking',
        { type: 'thinking', thinking: '', signature: '' },
        { type: 'thinking_delta', thinking },
      ),
    async call({ id, name, input }) {
      const delta = { type: 'input_json_delta', partial_json: JSON.stringify(input) };
      await add(id, { type: 'tool_use', id, name, input: {} }, delta);
    },
    async end({ outputTokens, calls }) {
      await close();
      await event('message_delta', {
        delta: { stop_reason: calls ? 'tool_use' : 'end_turn' },
        usage: { output_tokens: outputTokens },
      });
      await event('message_stop', {});
    },
  };
}
