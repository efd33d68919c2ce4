import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { ImageAnswer, type Message } from '#shared/service-api/conversations.ts';
import type { RunEvent } from '#shared/service-api/runs.ts';
import { eventsIn } from '../testing/ask-question.ts';
import { startTestService, type TestService } from '../testing/start-service.ts';
import { TestClient } from '../testing/test-client.ts';
import { addDocuments, createProject } from '../testing/test-documents.ts';

const lease = '임대차 계약\n\n보증금은 5천만 원이고 월세는 80만 원이다.\n\n계약 기간은 2년이다.';
const manual = 'Pump manual\n\nChange the filter every six months.';

let service: TestService;
let client: TestClient;
let projectId: number;
let documentIds: number[];
let conversation: string;
beforeAll(async () => {
  service = await startTestService({ wordDelayMs: 20 });
  client = await TestClient.signedIn(service);
  projectId = await createProject(client);
  const files = [
    { filename: '계약.txt', content: lease },
    { filename: 'manual.txt', content: manual },
  ];
  documentIds = (await addDocuments(client, projectId, files)).map(({ document_id }) => document_id);
});
beforeEach(async () => {
  const { id } = (await client.post('/core/conversations', { project_id: projectId })).body;
  conversation = `/core/conversations/${id}`;
});
afterAll(() => service.stop());

const messages = async (): Promise<Message[]> => (await client.get(conversation)).body.messages;

function questionBody(content: string, more: object = {}): RequestInit {
  const question = { content, files: [], images: [], client_tools: {}, language: 'ko', ...more };
  return { method: 'POST', body: JSON.stringify(question) };
}

const ask = (content: string, more?: object, signal?: AbortSignal): Promise<Response> =>
  client.fetch(`${conversation}/runs`, { ...questionBody(content, more), signal });

/** Reads an event stream to its end, which must be marked as such. */
async function eventsOf(response: Response): Promise<RunEvent[]> {
  const events = (await response.text()).split('\n\n').slice(0, -1);
  expect(events.pop()).toBe('data: [DONE]');
  return events.map((event) => JSON.parse(event.replace(/^data: /, '')));
}

async function answer(content: string, more: object = {}): Promise<Message> {
  const last = (await eventsOf(await ask(content, more))).at(-1);
  if (last?.type !== 'completed') throw new Error(`The run ended with ${JSON.stringify(last)}`);
  return last.message;
}

const taskOf = async () => (await client.get(`${conversation}/active-task`)).body.task;
const untilOver = () => expect.poll(taskOf, { interval: 20 }).toBeNull();

test('an answer streams, cites the passage it is from and is kept', async () => {
  const events = await eventsOf(await ask('월세가 얼마야?\n자세히 알려 줘.'));
  expect(events[0]).toMatchObject({ type: 'run_started' });
  expect(events.filter(({ type }) => type === 'activity')).toMatchObject([
    { tool: 'search_content', status: 'running' },
    { tool: 'search_content', status: 'completed' },
    { tool: 'read_document', status: 'running' },
    { tool: 'read_document', status: 'completed' },
  ]);
  const deltas = events.filter((event) => event.type === 'delta');
  expect(deltas.length).toBeGreaterThan(3);

  const [question, kept] = await messages();
  expect(question).toEqual({ role: 'user', content: '월세가 얼마야?\n자세히 알려 줘.' });
  expect(events.at(-1)).toEqual({ type: 'completed', message: kept });
  expect(deltas.map(({ content }) => content).join('')).toBe(kept?.content);

  const citation = kept?.search_results?.[0];
  expect(kept?.content).toContain(`(cite:${citation?.ref_id})`);
  expect(citation?.document_id).toBe(documentIds[0]);
  const { start_byte, end_byte } = citation?.text_ranges?.[0] ?? {};
  expect(Buffer.from(lease).subarray(start_byte, end_byte).toString()).toContain('월세는 80만 원');

  const listing = (await client.get(`/core/conversations?project_id=${projectId}`)).body;
  expect(listing.conversations[0]).toMatchObject({ title: '월세가 얼마야?', canvases: [] });
});

test('only documents that are active and asked for are used', async () => {
  const citedBy = async (more?: object) =>
    (await answer('When is the filter changed?', more)).search_results?.map(
      (citation) => citation.document_id,
    );
  expect(await citedBy()).toEqual([documentIds[1]]);
  expect(await citedBy({ files: [documentIds[0]] })).toBeUndefined();

  const documents = `/v2/projects/${projectId}/documents`;
  const hashes = (await client.get(documents)).body.map(({ md5_hash }: { md5_hash: string }) => md5_hash);
  await client.patch(documents, { md5_hashes: [hashes[0]] });
  expect(await citedBy()).toBeUndefined();
  await client.patch(documents, { md5_hashes: hashes });
  expect(await citedBy()).toEqual([documentIds[1]]);
  await client.patch(documents, { gone_md5_hashes: [hashes[0]] });
  expect(await citedBy()).toEqual([documentIds[1]]);
  await client.patch(documents, { gone_md5_hashes: [hashes[1]] });
  expect(await citedBy()).toBeUndefined();
  await client.patch(documents, { md5_hashes: hashes });
});

test('a run outlives its stream', async () => {
  await client.post('/dev/trouble', {
    path: `${conversation}/runs`,
    effect: { kind: 'cut_stream', after_events: 4 },
  });
  await expect(ask('월세가 얼마야?').then((response) => response.text())).rejects.toThrow();
  const { task_id, status } = await taskOf();
  expect(status).toBe('running');
  await untilOver();
  expect((await client.get(`/core/tasks/${task_id}`)).body).toMatchObject({
    status: 'completed',
    completed_at: expect.any(String),
  });
  expect((await messages())[1]?.interrupted).toBeUndefined();
});

test('a conversation has one run, and a cancelled one keeps what it said', async () => {
  const stream = await ask('월세가 얼마야?');
  expect((await ask('계약 기간은?')).status).toBe(409);
  const { task_id } = await taskOf();
  const events: RunEvent[] = [];
  for await (const event of eventsIn(stream)) {
    const isFirstWord = event.type === 'delta' && events.at(-1)?.type !== 'delta';
    if (isFirstWord)
      expect((await client.post(`/core/tasks/${task_id}/cancel`)).body.status).toBe('canceling');
    events.push(event);
  }
  expect(events.at(-1)).toMatchObject({ type: 'error', error_type: 'canceled' });
  expect((await client.get(`/core/tasks/${task_id}`)).body.status).toBe('canceled');
  expect(await messages()).toMatchObject([
    { role: 'user' },
    { role: 'assistant', interrupted: true, content: expect.stringMatching(/^문서에서/) },
  ]);
  expect((await answer('계약 기간은?')).content).toContain('2년');
});

test('a conversation is renamed, and deleted even while it is answered', async () => {
  expect((await client.patch(conversation, { title: ' ' })).status).toBe(422);
  await client.patch(conversation, { title: 'Rent' });
  expect((await client.get(conversation)).body.title).toBe('Rent');
  const stream = await ask('월세가 얼마야?');
  expect((await client.delete(conversation)).status).toBe(200);
  await stream.text();
  expect((await client.get(conversation)).status).toBe(404);
});

test('conversations stay where they are put until somebody goes on with them', async () => {
  const project = await createProject(client);
  const [first, second, third] = await Promise.all(
    ['1', '2', '3'].map(
      async () => (await client.post('/core/conversations', { project_id: project })).body.id,
    ),
  );
  const order = async (): Promise<number[]> =>
    (await client.get(`/core/conversations?project_id=${project}`)).body.conversations.map(
      ({ id }: { id: number }) => id,
    );
  const move = (id: number, target_id: number, position: string) =>
    client.post(`/core/conversations/${id}/move`, { target_id, position });
  await move(first, second, 'before');
  await move(third, second, 'after');
  expect(await order()).toEqual([first, second, third]);
  expect((await move(first, Number(conversation.split('/').at(-1)), 'after')).status).toBe(404);

  await (await client.fetch(`/core/conversations/${third}/runs`, questionBody('월세가 얼마야?'))).text();
  expect(await order()).toEqual([third, first, second]);
});

function send(type: string, content: string | Buffer<ArrayBuffer> = 'pixels'): Promise<Response> {
  const body = new FormData();
  body.append('file', new Blob([content], { type }), 'picture');
  return client.fetch('/core/images', { method: 'POST', body });
}

test('a question goes on from the one before it', async () => {
  await answer('계약 기간이 얼마야?');
  expect((await answer('그건 몇 년이야?')).content).toContain('2년');
});

test('a picture that comes with a question is read', async () => {
  const path = fileURLToPath(new URL('../../samples/스캔/Delivery note 4471.png', import.meta.url));
  const { id } = ImageAnswer.parse(await (await send('image/png', await readFile(path))).json());
  const events = await eventsOf(await ask('Who received the goods?', { images: [id] }));
  expect(events[2]).toMatchObject({ type: 'activity', tool: 'view_file', status: 'completed' });
  expect(events.at(-1)).toMatchObject({ message: { content: expect.stringContaining('Priya Lowther') } });
  expect((await messages())[0]).toEqual({ role: 'user', content: 'Who received the goods?', images: [id] });
  const shown = await client.fetch(`/core/images/${id}`);
  expect([shown.headers.get('content-type'), (await shown.blob()).size]).toEqual([
    'image/png',
    (await readFile(path)).length,
  ]);

  const stranger = new TestClient(service);
  const account = { receiver_email: 'stranger@torvan.example', password: 'long enough', language: 'en' };
  await stranger.post('/auth/email/send', account);
  await stranger.post('/auth/login', { email: account.receiver_email, password: account.password });
  expect((await stranger.get(`/core/images/${id}`)).status).toBe(404);
});

test('images are kept for a question of the same user', async () => {
  expect((await send('image/svg+xml')).status).toBe(415);
  const { id } = ImageAnswer.parse(await (await send('image/png')).json());
  const events = await eventsOf(await ask('월세가 얼마야?', { images: [id] }));
  // What is no picture can't be read, and the run says so.
  expect(events[2]).toMatchObject({ type: 'activity', tool: 'view_file', status: 'failed' });
  expect((await ask('월세가 얼마야?', { images: ['another'] })).status).toBe(422);
});
