import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { askIn, askWithTools } from '../testing/ask-question.ts';
import { startTestService, type TestService } from '../testing/start-service.ts';
import { TestClient } from '../testing/test-client.ts';
import { addDocuments, createProject } from '../testing/test-documents.ts';

let service: TestService;
let client: TestClient;
let projectId: number;
let documentIds: number[];
let conversation: number;
beforeAll(async () => {
  service = await startTestService();
  client = await TestClient.signedIn(service);
  projectId = await createProject(client);
  const files = [
    { filename: '사무실 임대차 계약서.txt', content: '월세는 80만 원이다.\n\n계약 기간은 2년이다.' },
    { filename: '정수기 렌탈 계약서.txt', content: '렌탈료는 3만 원이다.\n\n계약 기간은 5년이다.' },
  ];
  documentIds = (await addDocuments(client, projectId, files)).map(({ document_id }) => document_id);
});
beforeEach(async () => {
  conversation = (await client.post('/core/conversations', { project_id: projectId })).body.id;
});
afterAll(() => service.stop());

const ask = async (content: string) => (await askIn(client, conversation, content)).message;

test('a question that could mean several documents is asked back, and the reply settles it', async () => {
  const { ask_user } = await ask('계약서 보여줘');
  expect(ask_user?.options.toSorted()).toEqual(['사무실 임대차 계약서.txt', '정수기 렌탈 계약서.txt']);
  expect((await client.get(`/core/conversations/${conversation}/active-task`)).body).toEqual({ task: null });
  const { search_results } = await ask('정수기 렌탈 계약서.txt');
  expect(new Set(search_results?.map(({ document_id }) => document_id))).toEqual(new Set([documentIds[1]]));

  // Among many contracts the word says nothing any more, but which one is meant is settled all the same.
  const others = Array.from({ length: 30 }, (_, i) => ({ filename: `${i}.txt`, content: `${i}번 계약서` }));
  await addDocuments(client, await createProject(client), others);
  conversation = (await client.post('/core/conversations', { project_id: projectId })).body.id;
  await ask('계약서 보여줘');
  expect((await ask('정수기 렌탈 계약서.txt')).content).toContain('렌탈료는 3만 원이다');
});

test('a question about "this document" is about the one on view, and another one is not', async () => {
  const askBeside = async (content: string) => {
    const question = { content, client_tools: {}, viewed_document: documentIds[1] };
    const { message } = await askWithTools(client, conversation, question, () => undefined);
    return [...new Set(message.search_results?.map(({ document_id }) => document_id))];
  };
  expect(await askBeside('이 계약서의 계약 기간은?')).toEqual([documentIds[1]]);
  expect(await askBeside('월세가 얼마야?')).toEqual([documentIds[0]]);
});

test('what is asked about a thing is answered, also where several documents have its name', async () => {
  const { ask_user, content } = await ask('계약서 월세 얼마야?');
  expect({ ask_user, content }).toEqual({ content: expect.stringContaining('80만 원') });
});

test('a question that says nothing is asked back only where nothing was said before', async () => {
  expect((await ask('Summarise this document')).ask_user?.options).toHaveLength(2);
  conversation = (await client.post('/core/conversations', { project_id: projectId })).body.id;
  expect((await ask('알려 줘')).ask_user).toMatchObject({ accepts_text: true });
  expect((await ask('월세가 얼마야?')).content).toContain('80만 원');
  expect((await ask('더 알려 줘')).ask_user).toBeUndefined();
});

test('a run waits for the tool that it calls on the user’s machine', async () => {
  const question = { content: 'Open https://torvan.example', client_tools: { browser: {} } };
  const { message } = await askWithTools(client, conversation, question, async ({ task_id, call_id }) => {
    const path = `/core/tasks/${task_id}/tool-calls/${call_id}`;
    expect((await client.post(path, { status: 'awaiting_user', reason: 'confirm' })).status).toBe(200);
    expect((await client.get(`/core/tasks/${task_id}`)).body.status).toBe('running');
    expect((await client.post('/core/tasks/none/tool-calls/none', { result: { ok: true } })).status).toBe(
      404,
    );
    return { ok: true, result: { url: 'https://torvan.example', title: 'Torvan', snapshot: '' } };
  });
  expect(message.content).toContain('Torvan');
});

test('a run that waits for a tool can be stopped', async () => {
  const question = { content: 'Open https://torvan.example and click Next', client_tools: { browser: {} } };
  const called: string[] = [];
  const answer = askWithTools(client, conversation, question, async ({ task_id, tool_name }) => {
    called.push(tool_name);
    await client.post(`/core/tasks/${task_id}/cancel`);
  });
  await expect(answer).rejects.toThrow('The answer was stopped');
  expect(called).toEqual(['browser_navigate']);
});
