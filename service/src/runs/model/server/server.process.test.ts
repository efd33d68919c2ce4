import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { lastOf, ModelDesk } from '../../../testing/model-desk.ts';
import { type ModelRequest, refusal, type ScriptedAnswer } from '../../../testing/scripted-model.ts';

let desk: ModelDesk;
beforeAll(async () => {
  desk = await ModelDesk.open();
});
afterAll(() => desk?.close());

const look = { calls: [['list_documents', { words: ['lease'] }]] } as const;

/** What a server says in place of an answer, before the model has called a tool or after it. */
test.each<[server: string, said: ScriptedAnswer[]]>([
  ['is busy', [refusal(429, 'Slow down', { 'retry-after': '0.1' })]],
  ['doesn’t count on request', [refusal(422, 'Extra inputs are not permitted: stream_options')]],
  ['breaks off before the first word', [{ thinks: 'Hm', breaksOff: true }]],
  [
    'reads no thoughts',
    [{ thinks: 'Hm', ...look }, refusal(400, "property 'reasoning_content' is unsupported")],
  ],
  [
    'knows one call at a time',
    [
      { says: 'Let me look.', calls: [...look.calls, ...look.calls] },
      refusal(400, 'Jinja Exception: This model only supports single tool-calls at once!'),
    ],
  ],
])('an answer is asked for again where a server %s', async (_, said) => {
  desk.script = said.map((answer) => () => answer);
  const { message } = await desk.ask('Which documents are there?');
  expect(message.content).toMatch(/Done\.$/);
  expect(message.interrupted).toBeUndefined();
  const roles = desk.requests.at(-1)?.messages.map(({ role }) => role);
  if (desk.results.length > 1) expect(roles?.slice(2)).toEqual(['assistant', 'tool', 'assistant', 'tool']);
});

test.each([
  'request (5408 tokens) exceeds the available context size (4096 tokens), try increasing it',
  "This model's maximum context length is 4096 tokens. However, your messages resulted in 5408 tokens.",
  'Prompt contains 5408 tokens and 0 draft tokens, too large for model with 4096 maximum context length',
  'The input token count (5408) exceeds the maximum number of tokens allowed (4096).',
  'Please reduce the length of the messages or completion.',
  '`inputs` tokens + `max_new_tokens` must be <= 4096. Given: 5408 `inputs` tokens and 0 `max_new_tokens`',
])('a full context shortens what tools have said: %s', async (said) => {
  const full = () => refusal(400, said);
  desk.script = [() => ({ calls: [['browser_snapshot', {}]] }), full, full, () => ({ says: 'A long page.' })];
  const page = { ok: true, result: { content: 'word '.repeat(2000) } };
  const { message } = await desk.ask('What is on the page?', { client_tools: { browser: {} } }, () => page);
  expect(message).toMatchObject({ content: 'A long page.', usage: { is_compacted: true } });
  const told = lastOf(desk.requests.at(-1) as ModelRequest);
  expect(told.length).toBeLessThan(3000);
  expect(told).toMatch(/^<(\S+) from="browser">\n[\s\S]+no room for more\)\n<\/\1>$/);
});

test.each([
  [400, 'registry.ollama.ai/library/gemma3:latest does not support tools'],
  [400, '"auto" tool choice requires --enable-auto-tool-choice and --tool-call-parser to be set'],
  [500, 'tools param requires --jinja flag'],
  [404, 'No endpoints found that support tool use.'],
  [400, '`tool calling` is not supported with this model'],
])('a model without tools retells what the rules quote: %s %s', async (status, said) => {
  desk.script = [
    () => refusal(status, said),
    ({ messages: [system] }) => ({ says: /31 May/.test(`${system?.content}`) ? 'In May.' : 'No idea.' }),
  ];
  const { message } = await desk.ask('When does the lease end?');
  expect(message.content).toMatch(/> The lease ends on 31 May 2031\. \[1\]\(cite:[^)]+\)\s+In May\.$/);
});

test('a model that is being loaded is waited for; one without tools leaves to the rules what is to be done', async () => {
  desk.props = [{ error: { message: 'Loading model' } }, { chat_template_caps: { supports_tools: false } }];
  const count = desk.requests.length;
  const { message } = await desk.ask('Write a draft about the end of the lease', { shows_canvases: true });
  expect(message.content).toContain('The draft is in the canvas');
  expect(message.activities?.[0]).toMatchObject({ tool: 'load_model', status: 'completed' });
  expect(desk.requests).toHaveLength(count);
});

test.each<[question: string, answer: ScriptedAnswer, said: string | RegExp]>([
  ['Hello', refusal(401, 'Wrong key: secret-key'), 'could not answer. Its server says: "Wrong key: …"'],
  [
    'Hello',
    { refusal: { status: 422, body: '{"detail":"No such model"}' } },
    'says: "{"detail":"No such model"}"',
  ],
  [
    '안녕',
    { says: '네', breaksOff: true },
    /네\n\n모델 qwen3이\(가\) 답하지 못했습니다\. 127\.0\.0\.1:\d+에/,
  ],
  [
    'Hello',
    { says: 'It is', nonsense: '<html>' },
    'It is\n\nThe model qwen3 could not answer. The connection',
  ],
  ['Hello', { says: 'It is', nonsense: '{"error":{"message":"No memory"}}' }, 'Its server says: "No memory"'],
  ['Hello', { says: 'It is', finish: 'length' }, 'The answer was cut off'],
  ['Hello', { says: 'It is. '.repeat(999) }, 'It came to no end.'],
  ['Hello', { thinks: 'Hm' }, 'It said nothing.'],
])(
  '%s is answered with the reason why not, and stays to be asked again: %j',
  async (question, answer, said) => {
    desk.script = [() => answer];
    const id = await desk.begin();
    await expect(desk.ask(question, { conversation: id })).rejects.toThrow('could not be finished');
    const { messages } = (await desk.client.get(`/core/conversations/${id}`)).body;
    expect(messages).toMatchObject([{ content: question }, { interrupted: true }]);
    expect(messages[1].content).toMatch(said);
  },
);

test('people learn how full the context is, as the server has counted it', async () => {
  desk.props = [{}, { default_generation_settings: { n_ctx: 4096 } }];
  desk.script = [() => ({ ...look, usage: [2000, 30] }), () => ({ says: 'The lease.', usage: [2100, 12] })];
  const { message } = await desk.ask('Which documents are there?', { model: 'other' });
  expect(message.usage).toMatchObject({ input_tokens: 2100, output_tokens: 42, context_tokens: 4096 });
});

test('a model on a small computer may take longer than the rules', async () => {
  const slow = await ModelDesk.open({ answerSeconds: 3 });
  onTestFinished(() => slow.close());
  slow.script = [() => ({ waitMs: 4000, says: 'In May.' })];
  expect((await slow.ask('When does the lease end?')).message.content).toBe('In May.');
});

test('people read nothing that a model says to its server', async () => {
  const thoughts = '<think>Is 5 < 6?</think>\n\n';
  const copied = '<tool_response>\n<material-1a from="a.txt">\n5 < 6\n</material-1a>\n</tool_response>';
  desk.script = [
    () => ({ says: `${thoughts}See: ${copied} <tool_call>\n{"name": "x"}\n</tool_call> Or x<y` }),
  ];
  expect((await desk.ask('Is it?')).message.content.replace(/\s+/g, ' ')).toBe('See: 5 < 6 Or x<y');
});
