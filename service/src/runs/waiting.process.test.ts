import { randomUUID } from 'node:crypto';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { RunEvent } from '#shared/service-api/runs.ts';
import { eventsIn } from '../testing/ask-question.ts';
import { startTestService, type TestService } from '../testing/start-service.ts';
import { TestClient } from '../testing/test-client.ts';
import { addDocuments, createProject } from '../testing/test-documents.ts';

let service: TestService;
let client: TestClient;
let projectId: number;
let conversations: number[];
beforeAll(async () => {
  service = await startTestService({ chatSlots: 1, wordDelayMs: 50 });
  client = await TestClient.signedIn(service);
  projectId = await createProject(client);
  await addDocuments(client, projectId, [
    { filename: 'Lease.txt', content: 'The rent is 800 pounds a month.\n\nThe deposit is 1600 pounds.' },
  ]);
});
beforeEach(async () => {
  const create = async () => (await client.post('/core/conversations', { project_id: projectId })).body.id;
  conversations = [await create(), await create(), await create()];
});
afterAll(() => service.stop());

/** Reads an answer event by event. */
async function ask(conversation = conversations[0], question_id = randomUUID()) {
  const question = { question_id, content: 'How much is the rent?', files: [], images: [], client_tools: {} };
  const response = await client.fetch(`/core/conversations/${conversation}/runs`, {
    method: 'POST',
    body: JSON.stringify({ ...question, language: 'en' }),
  });
  const events = eventsIn(response);
  async function until<Type extends RunEvent['type']>(type: Type) {
    for (;;) {
      const { value } = await events.next();
      if (!value) throw new Error(`The answer ended without "${type}"`);
      if (value.type === type) return value as Extract<RunEvent, { type: Type }>;
    }
  }
  return { status: response.status, until };
}

test('conversations beyond the limit wait in order, and say at which position', async () => {
  const [first, second, third] = conversations;
  const answers = [await ask(first)];
  await answers[0]?.until('delta');
  answers.push(await ask(second));
  const place = { reason: 'user_limit', position: 1, limit: 1 };
  expect((await answers[1]?.until('queue'))?.queue).toEqual(place);
  answers.push(await ask(third));
  expect((await answers[2]?.until('queue'))?.queue).toEqual({ ...place, position: 2 });
  expect((await client.get(`/core/conversations/${third}/active-task`)).body.task.queue.position).toBe(2);
  expect((await client.get('/core/chat-slots')).body).toEqual({
    limit: 1,
    conversations: [{ id: first, title: 'How much is the rent?', project_id: projectId }],
  });

  // Whoever gives up the wait lets the others move up.
  const { task } = (await client.get(`/core/conversations/${second}/active-task`)).body;
  await client.post(`/core/tasks/${task.task_id}/cancel`);
  expect((await answers[1]?.until('error'))?.error_type).toBe('canceled');
  expect((await answers[2]?.until('queue'))?.queue).toEqual(place);
  await answers[0]?.until('completed');
  expect((await answers[2]?.until('queue'))?.queue).toBeNull();
  await answers[2]?.until('completed');
  expect((await client.get('/core/chat-slots')).body.conversations).toEqual([]);
});

test('a question that is sent twice is answered once', async () => {
  const id = randomUUID();
  await (await ask(conversations[0], id)).until('completed');
  expect((await ask(conversations[0], id)).status).toBe(409);
  const { messages } = (await client.get(`/core/conversations/${conversations[0]}`)).body;
  expect(messages).toHaveLength(2);
  expect(messages[0].question_id).toBe(id);
});

test('a message goes into the running answer, once, unless it takes an answer of its own', async () => {
  const answer = await ask();
  const { task_id } = await answer.until('run_started');
  const addition = { question_id: randomUUID(), content: 'And the deposit?' };
  const add = async (body: object) =>
    (await client.post(`/core/tasks/${task_id}/additions`, { question_id: randomUUID(), ...body })).status;
  expect(await add(addition)).toBe(200);
  expect(await add(addition)).toBe(200);
  expect(await add({ content: 'Open https://torvan.example' })).toBe(409);
  const { message } = await answer.until('completed');
  expect(message.additions).toEqual([addition]);
  expect(message.activities?.at(-1)?.step).toEqual({ id: addition.question_id, title: addition.content });
  expect(message.content).toMatch(/800 pounds.*1600 pounds/s);
  expect(message.search_results?.length).toBeGreaterThan(1);
  expect(await add({ content: 'And the deposit?' })).toBe(409);
  expect((await ask(conversations[0], addition.question_id)).status).toBe(409);
});
