import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { askQuestion } from '../testing/ask-question.ts';
import { type ServiceProcess, startServiceProcess } from '../testing/start-service-process.ts';
import { TestClient } from '../testing/test-client.ts';
import { addDocuments, createProject } from '../testing/test-documents.ts';

const PATH = '/users/me/instructions';

let service: ServiceProcess;
let client: TestClient;
let projectId: number;
beforeAll(async () => {
  service = await startServiceProcess();
  client = await TestClient.signedIn(service);
  projectId = await createProject(client);
  await addDocuments(client, projectId, [
    {
      filename: 'Lease.txt',
      content: 'The lease ends on 30 June.\n\nThe lease of the garage ends on 1 May.',
    },
    {
      filename: 'Travel.csv',
      content: 'Trip,Cost\nSeoul,"£12,400"\nBusan,"£3,100"\nDaegu,"£2,050"\n',
    },
  ]);
});
beforeEach(() => client.put(PATH, { text: '' }));
afterAll(() => service.stop());

const ask = async (question: string) => (await askQuestion(client, projectId, question)).message.content;

test('instructions are kept with the account, and say what is followed of them', async () => {
  expect((await client.get(PATH)).body).toEqual({ text: '' });
  const text = 'I work in finance. Show amounts in thousands and answer briefly.';
  const { body } = await client.put(PATH, { text: ` ${text}\n` });
  expect(body).toEqual({ text, remark: expect.stringContaining('짧은 답변, 금액은 천 단위.') });
  await service.kill();
  await service.restart();
  expect((await client.get(PATH)).body).toEqual(body);
  expect((await client.put(PATH, { text: 'x'.repeat(5000) })).status).toBe(422);
});

test('every answer follows them, and quotations stay as they are', async () => {
  const question = 'When does the lease end?';
  expect(await ask(question)).toMatch(/^This is what the documents say:\n\n> The lease ends/);
  expect(await ask('What did the trips cost in total?')).toContain('£17,550');

  await client.put(PATH, { text: 'Answer briefly, always write in Korean, and show amounts in thousands.' });
  expect(await ask(question)).toMatch(/^> The lease ends on 30 June\. \[1\]\(cite:[^)]+\)$/);
  expect(await ask('What did the trips cost in total?')).toMatch(/합계는 \*\*£17\.55천\*\*입니다/);
  expect(await ask('Who invented the telephone?')).toBe('연결된 문서에는 이 질문의 답이 없습니다.');
  expect(await ask('Answer in English: who invented the telephone?')).toMatch(/^The connected documents/);
});

test('scheduled tasks follow them, too', async () => {
  await client.put(PATH, { text: '짧게 답해 주세요.' });
  const cron = `0 ${(new Date().getUTCHours() + 12) % 24} * * *`;
  const prompt = 'When does the lease end?';
  const job = { title: 'Lease', prompt, project_id: projectId, timezone: 'UTC', cron };
  const { id } = (await client.post('/core/scheduled-jobs', job)).body;
  await client.post(`/core/scheduled-jobs/${id}/run`);
  const conversation = await vi.waitFor(
    async () => {
      const [run] = (await client.get(`/core/scheduled-jobs/${id}/runs`)).body.runs;
      expect(run.finished_at).toBeTruthy();
      return run.conversation_id;
    },
    { interval: 20, timeout: 60_000 },
  );
  const { messages } = (await client.get(`/core/conversations/${conversation}`)).body;
  expect(messages.at(-1).content).toMatch(/^> The lease ends/);
  await client.delete(`/core/scheduled-jobs/${id}`);
});
