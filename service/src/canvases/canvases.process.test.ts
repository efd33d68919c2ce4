import { afterAll, beforeAll, expect, test } from 'vitest';
import { SaveCanvasAnswer, type SaveId } from '#shared/service-api/canvases.ts';
import type { RunEvent } from '#shared/service-api/runs.ts';
import { askIn, eventsIn } from '../testing/ask-question.ts';
import { startTestService, type TestService } from '../testing/start-service.ts';
import { TestClient } from '../testing/test-client.ts';
import { addDocuments, createProject, type TestFile, ticketFor } from '../testing/test-documents.ts';

const rules =
  '# 출장비 규정\n\n## 숙박\n\n숙박비는 하루 9만 원까지 준다.\n\n## 교통\n\n기차 요금은 모두 준다.';

let service: TestService;
let client: TestClient;
let projectId: number;
let conversation: string;
let canvas: string;
const events: RunEvent[] = [];
beforeAll(async () => {
  service = await startTestService();
  client = await TestClient.signedIn(service);
  projectId = await createProject(client);
  await addDocuments(client, projectId, [{ filename: '출장비 규정.md', content: rules }]);
  const { id } = (await client.post('/core/conversations', { project_id: projectId })).body;
  conversation = `/core/conversations/${id}`;
  const question = {
    content: '숙박비 안내문을 작성해 줘',
    files: [],
    images: [],
    client_tools: {},
    shows_canvases: true,
    language: 'ko',
  };
  const response = await client.fetch(`${conversation}/runs`, {
    method: 'POST',
    body: JSON.stringify(question),
  });
  for await (const event of eventsIn(response)) events.push(event);
  const start = events.find((event) => event.type === 'canvas_start');
  canvas = `${conversation}/canvases/${start?.canvas_id}`;
});
afterAll(() => service.stop());

test('a draft is streamed while it is written, and stored', async () => {
  expect(events.filter(({ type }) => type.startsWith('canvas_')).at(0)).toMatchObject({
    title: '숙박비 안내문',
  });
  const end = events.find((event) => event.type === 'canvas_end');
  expect(end).toMatchObject({
    revision: 1,
    version: 1,
    content: expect.stringMatching(/^<h1 data-nid="1">.*9만 원/s),
  });
  const written = events.flatMap((event) => (event.type === 'canvas_delta' ? event.delta : [])).join('');
  expect(end?.content.replace(/ data-nid="\d+"/g, '')).toBe(written);

  const { body } = await client.get(canvas);
  expect(body).toMatchObject({ content: end?.content, revision: 1, current_version: 1 });
  const { conversations } = (await client.get(`/core/conversations?project_id=${projectId}`)).body;
  expect(conversations[0].canvases).toMatchObject([{ canvas_id: body.canvas_id, title: '숙박비 안내문' }]);
});

test.each([
  ['숙박비는 하루에 얼마야?', '9만 원'],
  ['숙박비를 워드 파일로 만들어 줘', '9만 원'],
  ['우주선은 몇 대야?', undefined],
])('%s: the answer is written into a canvas where one is requested', async (content, answer) => {
  const { id } = (await client.post('/core/conversations', { project_id: projectId })).body;
  const question = { content, files: [], images: [], client_tools: {}, language: 'ko' };
  const body = JSON.stringify({ ...question, shows_canvases: true, canvas_requested: true });
  const written: RunEvent[] = [];
  const response = await client.fetch(`/core/conversations/${id}/runs`, { method: 'POST', body });
  for await (const event of eventsIn(response)) written.push(event);
  const text = written.find((event) => event.type === 'canvas_end')?.content;
  if (answer) expect(text).toContain(answer);
  else expect(text).toBeUndefined();
  expect(written.some((event) => event.type === 'artifacts')).toBe(false);
});

test('a draft is a file if the client can’t show canvases', async () => {
  const { id } = (await client.post('/core/conversations', { project_id: projectId })).body;
  const { message } = await askIn(client, id, '숙박비 안내문을 작성해 줘');
  expect(message.artifacts).toMatchObject([{ filename: '숙박비 안내문.docx' }]);
  const { conversations } = (await client.get(`/core/conversations?project_id=${projectId}`)).body;
  expect(conversations[0]).toMatchObject({ id, canvases: [] });
});

test('a letter about a document states its purpose, and does not repeat the document', async () => {
  const clauses = Array.from({ length: 30 }, (_, i) => `Clause ${i + 1}: the tenant cleans room ${i + 1}.`);
  const lease = [
    'This agreement runs for two years.',
    ...clauses,
    'Either side ends it with three months notice.',
  ];
  const file = { filename: 'Lease.txt', content: lease.join('\n\n') };
  const { content } = await draft('Write a letter that ends this agreement', file);
  expect(content).toContain('With this letter I end this agreement (Lease).');
  expect(content).toContain('three months notice');
  expect(content).not.toContain('Clause 2');
});

test.each([
  ['Write a notice that the kiln room is closed on Friday', 'The kiln room is closed on Friday.'],
  ['금요일에 가마실을 닫는다는 안내문을 써 줘', '금요일에 가마실을 닫는다.'],
  ['Document: @Complaint.txt\nWrite a reply to this letter saying that we are sorry', 'We are sorry.'],
])('%s: the draft contains this statement, and no text of the document', async (order, statement) => {
  const complaint = 'The office was cold on Friday.\n\nNobody answered the phone.';
  const { title, content } = await draft(order, { filename: 'Complaint.txt', content: complaint });
  expect(content).toContain(statement);
  expect(content).not.toContain('Nobody answered');
  expect(title).not.toMatch(/@|:/);
});

/** Asks for a draft in a project with the document. */
async function draft(order: string, file: TestFile): Promise<{ title: string; content: string }> {
  const documents = await addDocuments(client, await createProject(client), [file]);
  await client.post('/documents/upload/bulk', { documents: [ticketFor(projectId, file)] });
  const question = {
    content: order,
    files: documents.map(({ document_id }) => document_id),
    images: [],
    client_tools: {},
    shows_canvases: true,
    language: 'en',
  };
  const { id } = (await client.post('/core/conversations', { project_id: projectId })).body;
  const run = { method: 'POST', body: JSON.stringify(question) };
  const written: RunEvent[] = [];
  for await (const event of eventsIn(await client.fetch(`/core/conversations/${id}/runs`, run)))
    written.push(event);
  const { title = '' } = written.find((event) => event.type === 'canvas_start') ?? {};
  const { content = '' } = written.find((event) => event.type === 'canvas_end') ?? {};
  return { title, content };
}

const save = (content: string, base_revision: number, save_id?: SaveId) =>
  client.fetch(canvas, { method: 'PUT', body: JSON.stringify({ content, base_revision, save_id }) });

test('only saves that are based on the latest state are taken, and any version can be restored', async () => {
  const first = (await client.get(canvas)).body;
  const saved = SaveCanvasAnswer.parse(await (await save('<p>Mine</p>', first.revision)).json());
  expect(saved).toEqual({
    // A new id, which no block of the draft has had.
    stamped_html: expect.stringMatching(/^<p data-nid="[4-9]">Mine<\/p>$/),
    revision: first.revision + 1,
    current_version: 1,
  });
  const conflict = await save('<p>Theirs</p>', first.revision);
  expect([conflict.status, await conflict.json()]).toMatchObject([409, { content: saved.stamped_html }]);

  const keep = () => client.post(`${canvas}/versions`, { base_revision: saved.revision });
  expect((await keep()).body).toEqual({ version: 2 });
  expect((await keep()).body).toEqual({ version: 2 });
  const unkept = SaveCanvasAnswer.parse(await (await save('<p>Never kept</p>', saved.revision)).json());
  expect((await client.post(`${canvas}/versions/1/restore`, { expected_version: 1 })).status).toBe(409);
  const restored = (await client.post(`${canvas}/versions/1/restore`, { expected_version: 2 })).body;
  expect(restored).toMatchObject({
    content: first.content,
    revision: unkept.revision + 1,
    current_version: 4,
  });

  const { versions, current_version, next_before } = (await client.get(`${canvas}/versions`)).body;
  expect([current_version, next_before]).toEqual([4, undefined]);
  expect(versions).toMatchObject([
    { version: 4, source: 'restore', restored_from: 1, previous_version: 3 },
    { version: 3, source: 'user', char_count: 10 },
    { version: 2, source: 'user', char_count: 4 },
    { version: 1, source: 'ai_mirror', previous_version: null },
  ]);
  expect((await client.get(`${canvas}/versions/2`)).body.content).toBe(saved.stamped_html);
  expect((await client.get(`${canvas}/versions/3`)).body.content).toBe(unkept.stamped_html);
});

test('an editor whose save got no answer learns whether it was taken', async () => {
  const { revision } = (await client.get(canvas)).body;
  const [mine, theirs] = [
    { editor: 'mine', number: 7 },
    { editor: 'theirs', number: 1 },
  ];
  await save('<p>Mine</p>', revision, { ...mine, number: 6 });
  await save('<p>Mine too</p>', revision + 1, mine);
  await save('<p>Theirs</p>', revision + 2, theirs);
  const refused = await save('<p>Too late</p>', revision, { editor: 'third', number: 1 });
  const latest_saves = [theirs, mine];
  expect(await refused.json()).toMatchObject({ revision: revision + 3, latest_saves });
  expect((await client.get(canvas)).body).toMatchObject({ latest_saves });
});

test.each([
  ['pdf', '%PDF'],
  ['docx', 'PK'],
  ['md', '# 숙박비 안내문'],
])('a version is exported as %s', async (format, beginning) => {
  const name = encodeURIComponent('초안');
  const response = await client.fetch(`${canvas}/export?format=${format}&version=1&title=${name}`);
  expect(response.headers.get('content-disposition')).toContain(`${name}.${format}`);
  expect(await response.text()).toMatch(new RegExp(`^${beginning}`));
  expect((await client.get(`${canvas}/export?format=${format}&version=99`)).status).toBe(404);
});
