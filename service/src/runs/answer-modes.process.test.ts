import { readFile } from 'node:fs/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Message } from '#shared/service-api/conversations.ts';
import type { RunRequest } from '#shared/service-api/runs.ts';
import { askIn } from '../testing/ask-question.ts';
import { startTestService, type TestService } from '../testing/start-service.ts';
import { TestClient } from '../testing/test-client.ts';
import { addDocuments, createProject } from '../testing/test-documents.ts';

let service: TestService;
let client: TestClient;
let project: number;
beforeAll(async () => {
  service = await startTestService();
  client = await TestClient.signedIn(service);
  project = await createProject(client);
  const sample = async (path: string, content_type = 'application/octet-stream') => ({
    filename: path.split('/').at(-1) ?? '',
    content: await readFile(new URL(`../../samples/${path}`, import.meta.url)),
    content_type,
  });
  await addDocuments(client, project, [
    await sample('스캔/납품 확인서.jpg', 'image/jpeg'),
    await sample('UK office/2025-05-12 Supplier call.txt'),
    await sample('UK office/Distribution agreement.pdf'),
    await sample('UK office/Spare part stock.tsv'),
  ]);
});
afterAll(() => service.stop());

async function ask(content: string, more: Partial<RunRequest> = {}): Promise<Message> {
  const { id } = (await client.post('/core/conversations', { project_id: project })).body;
  return (await askIn(client, id, content, more)).message;
}

test('the more work an answer is worth, the more is looked up for it', async () => {
  const steps = async (answer_mode?: RunRequest['answer_mode']) =>
    (await ask('How long is the notice to end the agreement?', { answer_mode })).activities?.map(
      ({ phase, tool }) => phase ?? tool,
    );
  expect(await steps('fast')).toEqual(['search_content']);
  expect(await steps()).toEqual(['search_content', 'read_document']);
  expect(await steps('thorough')).toEqual(['search_content', 'read_document', 'citing']);
  expect(await steps('deep')).toEqual(['search_content', 'read_document', 'citing', 'numcheck']);
});

test.each([
  ['a text', 'What did Wrenfold complain about?', 'eleven units', undefined],
  ['a PDF', 'How long is the notice to end the agreement?', 'six months', undefined],
  ['a table', 'How many drip trays are in stock?', 'In stock: 14', undefined],
  ['a scan with an amount that is hard to read', '납품 확인서에서 입수 밸브 수량은?', '입수 밸브', true],
])('the numbers are checked in %s', async (_what, question, answer, needsCheck) => {
  const { content, search_results: [first] = [] } = await ask(question, { answer_mode: 'deep' });
  expect(content).toContain(answer);
  expect(first?.needs_check).toBe(needsCheck);
});

test('several questions are answered one after the other, and it shows which the documents answer', async () => {
  const questions = ['How much notice ends the distribution agreement?', 'Where is the moon?'];
  const { content, plan, search_results: results = [] } = await ask(questions.join(' '));
  expect(plan).toEqual({
    kind: 'tasks',
    items: [
      { title: questions[0], status: 'completed' },
      { title: questions[1], status: 'skipped' },
    ],
  });
  const numbers = [...content.matchAll(/\[(\d+)\]\(cite:/g)].map(([, number]) => Number(number));
  expect(numbers).toEqual(results.map((_, i) => i + 1));
  expect((await ask('What did Wrenfold complain about?')).plan).toBeUndefined();
});

test('a summary of the one document that was cited is suggested until it has been asked for', async () => {
  const { id } = (await client.post('/core/conversations', { project_id: project })).body;
  const question = 'What did Wrenfold complain about?';
  const { suggestion = '' } = (await askIn(client, id, question)).message;
  expect(suggestion).toBe('Summarise 2025-05-12 Supplier call');
  const summary = (await askIn(client, id, suggestion)).message;
  expect(summary.search_results?.length).toBeGreaterThan(2);
  expect(summary.suggestion).toBeUndefined();
  expect((await askIn(client, id, question)).message.suggestion).toBeUndefined();
});

test('an answer that takes too long ends with what it has, and says why', async () => {
  const slow = await startTestService({ answerSeconds: 0.5, wordDelayMs: 200 });
  try {
    const visitor = await TestClient.signedIn(slow);
    const { id } = (await visitor.post('/core/conversations', { project_id: await createProject(visitor) }))
      .body;
    await expect(askIn(visitor, id, 'When does the lease end?')).rejects.toThrow();
    const { messages } = (await visitor.get(`/core/conversations/${id}`)).body;
    expect(messages[1]).toMatchObject({ interrupted: true, stopped: 'time' });
  } finally {
    await slow.stop();
  }
});
