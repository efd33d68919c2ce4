import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { Canvas, CanvasContext } from '#shared/service-api/canvases.ts';
import type { RunEvent } from '#shared/service-api/runs.ts';
import { eventsIn } from '../testing/ask-question.ts';
import { type ServiceProcess, startServiceProcess } from '../testing/start-service-process.ts';
import { TestClient } from '../testing/test-client.ts';
import { addDocuments, createProject } from '../testing/test-documents.ts';

const content =
  '<h1 data-nid="1">Notice</h1><p data-nid="2">The office moves on Friday.</p><p data-nid="3">Pack your desk.</p>';

let service: ServiceProcess;
let client: TestClient;
let conversation: string;
let canvas: Canvas;
let path: string;
beforeAll(async () => {
  // Slow enough to save typed text in the meantime.
  service = await startServiceProcess({ wordDelayMs: 25 });
  client = await TestClient.signedIn(service);
  const projectId = await createProject(client);
  const rules = 'Movers come at 9 am.\n\nEach desk gets two boxes.';
  await addDocuments(client, projectId, [{ filename: 'Moving rules.txt', content: rules }]);
  const { id } = (await client.post('/core/conversations', { project_id: projectId })).body;
  conversation = `/core/conversations/${id}`;
  for await (const event of ask('Write a notice about the boxes')) {
    if (event.type === 'canvas_start') path = `${conversation}/canvases/${event.canvas_id}`;
  }
});
beforeEach(async () => {
  await save(content);
  canvas = (await client.get(path)).body;
});
afterAll(() => service.stop());

async function* ask(question: string, context?: Partial<CanvasContext>): AsyncGenerator<RunEvent> {
  const request = {
    content: question,
    files: [],
    images: [],
    client_tools: {},
    shows_canvases: true,
    language: 'en',
  };
  const canvas_context = context && {
    canvas_id: canvas.canvas_id,
    selectedContent: 'The office moves on Friday.',
    targets: [{ kind: 'block', nid: 2 }],
    ...context,
  };
  const body = JSON.stringify({ ...request, canvas_context });
  yield* eventsIn(await client.fetch(`${conversation}/runs`, { method: 'POST', body }));
}

async function eventsOf(question: string, context: Partial<CanvasContext> = {}): Promise<RunEvent[]> {
  const events: RunEvent[] = [];
  for await (const event of ask(question, context)) events.push(event);
  return events;
}

/** Saves the canvas like an editor. */
async function save(html: string): Promise<void> {
  const { revision } = (await client.get(path)).body;
  const body = JSON.stringify({ content: html, base_revision: revision });
  expect((await client.fetch(path, { method: 'PUT', body })).status).toBe(200);
}

const said = (events: readonly RunEvent[]) => {
  const last = events.at(-1);
  return last?.type === 'completed' ? last.message.content : JSON.stringify(last);
};

test('a selected place is changed, and the text before that is stored as a version', async () => {
  const events = await eventsOf('Replace Friday with Monday');
  const revised = content.replace('Friday', 'Monday');
  const { body } = await client.get(path);
  expect(body).toMatchObject({ content: revised, revision: canvas.revision + 1 });
  expect(events.find(({ type }) => type === 'canvas_revise')).toMatchObject({
    canvas_id: canvas.canvas_id,
    content: revised,
    revision: body.revision,
    version: body.current_version,
  });
  expect(said(events)).toContain('Monday');
  const { versions } = (await client.get(`${path}/versions`)).body;
  expect(versions.slice(0, 2)).toMatchObject([{ source: 'ai' }, { source: 'user' }]);
  expect((await client.get(`${path}/versions/${versions[1].version}`)).body.content).toBe(content);

  const task = events.find((event) => event.type === 'run_started')?.task_id;
  const { kind, canvas_id } = (await client.get(`/core/tasks/${task}`)).body;
  expect([kind, canvas_id]).toEqual(['canvas_revision', canvas.canvas_id]);
});

test('without a selection the canvas is changed as a whole, where that is what is meant', async () => {
  const askWithout = async (question: string) => {
    const events: RunEvent[] = [];
    for await (const event of ask(question)) events.push(event);
    return events;
  };
  const events = await askWithout('Replace Friday with Monday in the notice');
  expect((await client.get(path)).body.content).toBe(content.replace('Friday', 'Monday'));
  const task = events.find((event) => event.type === 'run_started')?.task_id;
  expect((await client.get(`/core/tasks/${task}`)).body).toMatchObject({
    kind: 'canvas_revision',
    canvas_id: canvas.canvas_id,
  });

  await save(`${content}<p>Lifts are slow. Take the stairs. Mind the step.</p>`);
  await askWithout('Make it shorter');
  const { body } = await client.get(path);
  expect(body.content.replace(/<[^>]+>/g, '|')).toBe(
    '|Notice||The office moves on Friday.||Pack your desk.||Lifts are slow. Take the stairs.|',
  );
  expect(said(await askWithout('Delete this paragraph'))).toContain('Ask Torvan');
  expect((await client.get(path)).body).toEqual(body);
});

test('what the documents say is added with its sources', async () => {
  const events = await eventsOf('Add what the documents say about the boxes');
  expect((await client.get(path)).body.content).toMatch(
    /Friday\.<\/p><p data-nid="\d+">Each desk gets two boxes\.<\/p><p/,
  );
  expect(said(events)).toMatch(/two boxes\. \[1\]\(cite:/);
  expect(said(await eventsOf('Add what the documents say about penguins'))).toContain(
    'The canvas is as it was',
  );
});

test.each([
  ['in the same place', 'Friday', 'Thursday', 'changed meanwhile'],
  ['elsewhere', 'desk', 'chair', 'It now says'],
])('text that is typed %s during a revision is not lost', async (_where, from, to, answer) => {
  const typed = content.replace(from, to);
  const events: RunEvent[] = [];
  for await (const event of ask('Replace office with shop', {})) {
    events.push(event);
    if (event.type === 'activity' && event.status === 'running') await save(typed);
  }
  expect(said(events)).toContain(answer);
  const isConflict = events.some(
    (event) => event.type === 'canvas_revise_error' && event.code === 'conflict',
  );
  expect(isConflict).toBe(from === 'Friday');
  expect((await client.get(path)).body.content).toBe(isConflict ? typed : typed.replace('office', 'shop'));
});

test.each([
  ['a wish that is not understood', 'Translate this into French', {}, 'did not understand'],
  [
    'a place that is gone',
    'Delete this',
    { targets: [{ kind: 'block', nid: 77 }] },
    'no longer in the canvas',
  ],
  ['a place whose text has changed', 'Delete this', { selectedContent: 'The office stays.' }, 'has changed'],
  ['a question', 'When do the movers come?', {}, '9 am'],
] as const)('%s changes nothing', async (_name, question, context, answer) => {
  const events = await eventsOf(question, context as Partial<CanvasContext>);
  expect(said(events)).toContain(answer);
  expect((await client.get(path)).body).toEqual(canvas);
});

test('a revision that is interrupted by a crash is made only once', async () => {
  // The request fails when the service is killed. Wine does not always report that.
  eventsOf('Add what the documents say about the boxes').catch(() => {});
  await expect.poll(async () => (await client.get(path)).body.content).toContain('two boxes');
  await service.kill();
  await service.restart();
  await expect.poll(async () => (await client.get(`${conversation}/active-task`)).body.task).toBeNull();
  expect((await client.get(path)).body.content.match(/two boxes/g)).toHaveLength(1);
});

test('text that a draft replaces is stored as a version', async () => {
  let draft = '';
  const typed = '<p data-nid="1">Typed in another window</p>';
  for await (const event of ask('Write a notice about the movers')) {
    if (event.type !== 'canvas_start') continue;
    draft = `${conversation}/canvases/${event.canvas_id}`;
    const body = JSON.stringify({ content: typed, base_revision: 0 });
    expect((await client.fetch(draft, { method: 'PUT', body })).status).toBe(200);
  }
  expect((await client.get(draft)).body.content).toContain('9 am');
  expect((await client.get(`${draft}/versions/1`)).body).toMatchObject({ source: 'user', content: typed });
});
