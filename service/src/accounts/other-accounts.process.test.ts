import { afterAll, beforeAll, expect, test } from 'vitest';
import { ImageAnswer } from '#shared/service-api/conversations.ts';
import type { RunEvent } from '#shared/service-api/runs.ts';
import { askIn, eventsIn } from '../testing/ask-question.ts';
import { startTestService, type TestService } from '../testing/start-service.ts';
import { TestClient } from '../testing/test-client.ts';
import { addDocuments, createProject, ticketFor } from '../testing/test-documents.ts';

let service: TestService;
beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.stop());

async function signedUp(email: string): Promise<TestClient> {
  const client = new TestClient(service);
  const password = 'long enough';
  await client.post('/auth/email/send', { receiver_email: email, password, language: 'en' });
  await client.post('/auth/login', { email, password });
  return client;
}

type Call = [method: string, path: string, body?: object];

test('whatever an account has is not there for any other', async () => {
  const owner = await signedUp('owner@example.com');
  const project = await createProject(owner);
  const file = { filename: 'Lease.txt', content: 'The rent is 800 pounds a month.' };
  const [document] = await addDocuments(owner, project, [file]);
  const { id: conversation } = (await owner.post('/core/conversations', { project_id: project })).body;
  const { message } = await askIn(owner, conversation, 'Put the rent into a text file');
  const [artifact] = message.artifacts ?? [];
  const question = { files: [], images: [], client_tools: {}, language: 'en', shows_canvases: true };
  const body = JSON.stringify({ ...question, content: 'Write a letter about the rent' });
  const runs = `/core/conversations/${conversation}/runs`;
  const events: RunEvent[] = [];
  for await (const event of eventsIn(await owner.fetch(runs, { method: 'POST', body }))) events.push(event);
  const task = events.find((event) => event.type === 'run_started')?.task_id;
  const canvasId = events.find((event) => event.type === 'canvas_start')?.canvas_id;
  const canvas = `/core/conversations/${conversation}/canvases/${canvasId}`;
  const picture = new FormData();
  picture.append('file', new Blob(['pixels'], { type: 'image/png' }), 'picture');
  const sent = await owner.fetch('/core/images', { method: 'POST', body: picture });
  const { id: image } = ImageAnswer.parse(await sent.json());
  const plan = { title: 'Rent', prompt: 'What is the rent?', cron: '0 9 1 1 *', timezone: 'Asia/Seoul' };
  const { id: job } = (await owner.post('/core/scheduled-jobs', { ...plan, project_id: project })).body;

  const reading: Call[] = [
    ['GET', `/v2/projects/${project}/documents`],
    ['GET', `/v2/projects/${project}/documents/${document?.document_id}/render`],
    ['GET', `/core/conversations?project_id=${project}`],
    ['GET', `/core/conversations/${conversation}`],
    ['GET', `/core/conversations/${conversation}/active-task`],
    ['GET', `/core/tasks/${task}`],
    ['GET', canvas],
    ['GET', `${canvas}/versions`],
    ['GET', `${canvas}/versions/1`],
    ['GET', `${canvas}/export?format=md`],
    ['GET', artifact?.download_url ?? ''],
    ['GET', artifact?.download_url?.replace('/artifacts/', '/artifact-previews/') ?? ''],
    ['GET', `/core/images/${image}`],
    ['GET', `/core/scheduled-jobs/${job}/runs`],
  ];
  const writing: Call[] = [
    ['PATCH', `/v2/projects/${project}/documents`, { md5_hashes: [] }],
    ['POST', `/v2/projects/${project}/documents/search`, { about: 'rent' }],
    ['POST', '/core/conversations', { project_id: project }],
    ['POST', runs, { ...question, content: 'What is the rent?' }],
    ['POST', `/core/tasks/${task}/cancel`],
    ['POST', `/core/tasks/${task}/tool-calls/1`, { result: { ok: true } }],
    ['PUT', canvas, { content: '', base_revision: 1 }],
    ['POST', `${canvas}/versions`, { base_revision: 1 }],
    ['POST', `${canvas}/versions/1/restore`, { expected_version: 1 }],
    ['POST', '/core/scheduled-jobs', { ...plan, project_id: project }],
    ['PATCH', `/core/scheduled-jobs/${job}`, { title: 'Mine' }],
    ['POST', `/core/scheduled-jobs/${job}/pause`],
    ['POST', `/core/scheduled-jobs/${job}/resume`],
    ['POST', `/core/scheduled-jobs/${job}/run`],
    ['DELETE', `/core/scheduled-jobs/${job}`],
    ['PATCH', `/core/conversations/${conversation}`, { title: 'Mine' }],
    ['POST', `/core/conversations/${conversation}/move`, { target_id: conversation, position: 'after' }],
    ['DELETE', `/core/conversations/${conversation}`],
  ];
  const statuses = async (client: TestClient, calls: Call[]) => {
    const answered: [string, number][] = [];
    for (const [method, path, body] of calls) {
      const response = await client.fetch(path, { method, body: body && JSON.stringify(body) });
      await response.arrayBuffer();
      answered.push([`${method} ${path}`, response.status]);
    }
    return answered;
  };
  const all = (calls: Call[], status: number) => calls.map(([method, path]) => [`${method} ${path}`, status]);

  const stranger = await signedUp('stranger@example.com');
  expect(await statuses(stranger, [...reading, ...writing])).toEqual(all([...reading, ...writing], 404));
  expect(await statuses(new TestClient(service), reading)).toEqual(all(reading, 401));
  // Nothing has become of it, and its owner has it all.
  expect(await statuses(owner, reading)).toEqual(all(reading, 200));

  // Knowing a hash is not having the document, and a question with somebody's picture is none.
  const own = await createProject(stranger);
  const documents = [ticketFor(project, file), ticketFor(own, file)];
  expect((await stranger.post('/documents/upload/bulk', { documents })).body.results).toMatchObject([
    { success: false, error_code: 'PROJECT_NOT_FOUND' },
    { success: true, status: 'PENDING', presigned_url: expect.any(String) },
  ]);
  const { id } = (await stranger.post('/core/conversations', { project_id: own })).body;
  const asked = await stranger.post(`/core/conversations/${id}/runs`, {
    ...question,
    content: 'What is this?',
    images: [image],
  });
  expect(asked.status).toBe(422);
});
