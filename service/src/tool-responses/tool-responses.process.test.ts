import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Activity } from '#shared/service-api/conversations.ts';
import { askIn, askQuestion, askWithTools } from '../testing/ask-question.ts';
import { startTestService, type TestService } from '../testing/start-service.ts';
import { TestClient } from '../testing/test-client.ts';
import { addDocuments, createProject } from '../testing/test-documents.ts';

const call = [
  'Call with Wrenfold',
  'They sold 612 purifiers in April.',
  ...Array.from({ length: 40 }, (_, i) => `Then we talked about item ${i}, which nobody minds at all.`),
].join('\n\n');

let service: TestService;
let client: TestClient;
let projectId: number;
beforeAll(async () => {
  service = await startTestService();
  client = await TestClient.signedIn(service);
  projectId = await createProject(client);
  await addDocuments(client, projectId, [
    { filename: 'Supplier call.txt', content: call },
    { filename: 'Stock.csv', content: 'part,stock\ndrip tray,14\nfilter set,80\n', content_type: 'text/csv' },
    { filename: 'Purifiers.txt', content: 'We make purifiers.' },
    { filename: 'Else.txt', content: 'Nothing of that.' },
  ]);
});
afterAll(() => service.stop());

const begin = async (): Promise<number> =>
  (await client.post('/core/conversations', { project_id: projectId })).body.id;

async function read({ response }: Pick<Activity, 'response'>): Promise<string> {
  let text = '';
  for (let piece = 0; text.length < (response?.length ?? 0); piece++)
    text += (await client.get(`/core/tool-responses/${response?.id}/${piece}`)).body.text;
  return text;
}

test('an answer tells what was searched for, and which lines were read', async () => {
  const { message } = await askIn(client, await begin(), 'How many purifiers did they sell in April?');
  const [search, reading] = message.activities ?? [];
  expect(search).toMatchObject({ tool: 'search_content', duration_ms: expect.any(Number) });
  const found = JSON.parse(await read(search as Activity));
  expect(found).toMatchObject({ target: 'content', condition: 'any', matched: 2 });
  expect(found.queries).toContain('purifiers');
  expect(found.paths.toSorted()).toEqual(['Purifiers.txt', 'Supplier call.txt']);
  expect(reading).toMatchObject({ tool: 'read_document', detail: 'Supplier call.txt' });
  const lines = JSON.parse(await read(reading as Activity));
  expect(lines).toMatchObject({ path: 'Supplier call.txt', start: 1, more: true });
  expect(call.split('\n').slice(0, lines.end).join('\n')).toBe(lines.text);
});

test('a sheet is read by its rows', async () => {
  const { message } = await askIn(client, await begin(), 'How many drip trays are in stock?');
  const reading = message.activities?.find(({ tool }) => tool === 'query_spreadsheet') as Activity;
  expect(JSON.parse(await read(reading))).toMatchObject({
    path: 'Stock.csv',
    more: false,
    rows: expect.arrayContaining([['drip tray', '14']]),
  });
});

test('a calculation tells what went into it', async () => {
  const { message } = await askIn(client, await begin(), 'What is the total stock of all parts?');
  const calculation = message.activities?.find(({ tool }) => tool === 'calculate') as Activity;
  expect(JSON.parse(await read(calculation))).toMatchObject({
    operation: 'sum',
    column: 'stock',
    cells: ['14', '80'],
    value: '94',
  });
});

test('an answer goes on where its source can’t be read again', async () => {
  const project = await createProject(client);
  const [document] = await addDocuments(client, project, [
    { filename: 'a.txt', content: 'The rent is £900.' },
  ]);
  await rm(join(service.folder, 'documents', `${document?.document_id}`), { recursive: true });
  const { message } = await askQuestion(client, project, 'How much is the rent?');
  expect(message.content).toContain('£900');
  expect(message.activities?.at(-1)).toMatchObject({ tool: 'read_document', status: 'failed' });
});

test('what a tool answered is kept in pieces, for its owner, until the conversation goes', async () => {
  const conversation = await begin();
  const question = { content: 'Open https://torvan.example', client_tools: { browser: {} } };
  const snapshot = `x${'😀'.repeat(150_000)}`;
  const result = { ok: true, result: { url: 'https://torvan.example', title: 'Torvan', snapshot } };
  const { message } = await askWithTools(client, conversation, question, () => result);
  const response = message.activities?.find(({ tool }) => tool === 'browser_navigate')?.response;
  expect(response).toMatchObject({ truncated: true });
  const text = await read({ response });
  expect(text).toHaveLength(response?.length ?? 0);
  expect(JSON.stringify(result).startsWith(text)).toBe(true);

  const first = `/core/tool-responses/${response?.id}/0`;
  const stranger = new TestClient(service);
  const account = { receiver_email: 'stranger@torvan.example', password: 'long enough', language: 'en' };
  await stranger.post('/auth/email/send', account);
  await stranger.post('/auth/login', { email: account.receiver_email, password: account.password });
  expect((await client.get(first)).status).toBe(200);
  expect((await stranger.get(first)).status).toBe(404);
  await client.delete(`/core/conversations/${conversation}`);
  expect((await client.get(first)).status).toBe(404);
});
