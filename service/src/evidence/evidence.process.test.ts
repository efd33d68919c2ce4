import { readFile } from 'node:fs/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Evidence } from '#shared/service-api/evidence.ts';
import { startTestService, type TestService } from '../testing/start-service.ts';
import { TestClient } from '../testing/test-client.ts';
import { addDocuments, createProject } from '../testing/test-documents.ts';

let service: TestService;
let client: TestClient;
beforeAll(async () => {
  service = await startTestService();
  client = await TestClient.signedIn(service);
});
afterAll(() => service.stop());

/** Asks about a document, and answers the address of the evidence that the answer rests on. */
async function cite(project: number, question: string): Promise<string> {
  const { id } = (await client.post('/core/conversations', { project_id: project })).body;
  const conversation = `/core/conversations/${id}`;
  const body = JSON.stringify({ content: question, files: [], images: [], client_tools: {}, language: 'en' });
  await (await client.fetch(`${conversation}/runs`, { method: 'POST', body })).text();
  const { messages } = (await client.get(conversation)).body;
  return `${conversation}/evidence/${messages[1].search_results[0].ref_id}`;
}

/** The project has the document no more. */
const leaveOut = (project: number) => client.patch(`/v2/projects/${project}/documents`, { md5_hashes: [] });

/** What stands in the cited lines, rows or statements. */
function citedIn({ excerpt }: Evidence): string {
  if (!excerpt) return '';
  const { first, cited } = excerpt;
  const all =
    excerpt.kind === 'text'
      ? excerpt.text.split('\n')
      : excerpt.kind === 'rows'
        ? excerpt.rows.map((row) => row.join(' '))
        : excerpt.statements.map(({ text }) => text);
  return all.slice(cited.first - first, cited.last - first + 1).join('\n');
}

test.each([
  ['2025-06-04 Launch meeting.md', 'text', 'When does the purifier go on sale?', '15 September'],
  ['UK price list 2025.xlsx', 'rows', 'What does the ice purifier cost in British shops?', 'GW-350'],
  ['Distribution agreement.pdf', 'page', 'How long is the notice to end the agreement?', 'six months'],
  ['Market plan.pptx', 'page', 'How many units do we want to sell in 2026?', '14,000'],
])('shows what was cited in %s when the document has gone', async (filename, kind, question, cited) => {
  const project = await createProject(client);
  const content = await readFile(new URL(`../../samples/UK office/${filename}`, import.meta.url));
  await addDocuments(client, project, [{ filename, content, content_type: 'application/octet-stream' }]);
  const address = await cite(project, question);
  await leaveOut(project);
  const evidence: Evidence = (await client.get(address)).body;
  expect(evidence).toMatchObject({
    filename,
    file_path: `/documents/${filename}`,
    revision: 1,
    excerpt: { kind },
  });
  expect(citedIn(evidence)).toContain(cited);
});

test('shows the cited page of a PDF as a picture, and where on it the passage stands', async () => {
  const project = await createProject(client);
  const filename = 'Distribution agreement.pdf';
  const content = await readFile(new URL(`../../samples/UK office/${filename}`, import.meta.url));
  await addDocuments(client, project, [{ filename, content, content_type: 'application/pdf' }]);
  const address = await cite(project, 'How long is the notice to end the agreement?');
  await leaveOut(project);
  const { pages }: Evidence = (await client.get(`${address}?pages=true`)).body;
  expect(pages).toMatchObject([{ page_number: 2, regions: [{}, {}] }]);
  const [{ y = 0, height = 0 } = {}] = pages?.[0]?.regions ?? [];
  // The passage begins the page.
  expect(y).toBeLessThan(0.1);
  expect(height).toBeGreaterThan(0.005);
  const picture = await client.fetch(pages?.[0]?.image_url ?? '');
  expect(Buffer.from(await picture.arrayBuffer()).toString('latin1', 1, 4)).toBe('PNG');
  expect((await client.get(`${address}/pages/1`)).status).toBe(404);
});

test('shows each place of what was calculated from several', async () => {
  const project = await createProject(client);
  const table = [
    'Tool | Shelf | Days',
    '--- | --- | ---',
    'Saw | north | 3',
    'Drill | south | 5',
    'Axe | north | 2',
  ];
  const content = `# Tool library\n\n${table.map((row) => `| ${row} |`).join('\n')}\n`;
  await addDocuments(client, project, [{ filename: 'Tool library.md', content }]);
  const address = await cite(project, 'How many days were tools from the north shelf borrowed in total?');
  const places = [
    { first: 5, last: 5 },
    { first: 7, last: 7 },
  ];
  for (const [place, cited] of places.entries()) {
    const { excerpt } = (await client.get(`${address}?place=${place}`)).body;
    expect(excerpt).toMatchObject({ cited, places });
  }
  expect((await client.get(`${address}?place=2`)).status).toBe(404);
});

test('each answer keeps the version that it cited, as long as there is its conversation', async () => {
  const project = await createProject(client);
  const write = (months: string) =>
    addDocuments(client, project, [{ filename: 'lease.txt', content: `The notice is ${months} months.` }]);
  const read = async (address: string) => (await client.get(address)).body;
  await write('three');
  const first = await cite(project, 'How long is the notice?');
  await leaveOut(project);
  await write('nine');
  const second = await cite(project, 'How long is the notice?');
  expect(await read(first)).toMatchObject({ revision: 1, excerpt: { text: 'The notice is three months.' } });
  expect(await read(second)).toMatchObject({ revision: 2, excerpt: { text: 'The notice is nine months.' } });

  const stranger = new TestClient(service);
  const account = { receiver_email: 'stranger@torvan.example', password: 'long enough', language: 'en' };
  await stranger.post('/auth/email/send', account);
  await stranger.post('/auth/login', { email: account.receiver_email, password: account.password });
  expect((await stranger.get(first)).status).toBe(404);
  expect((await client.get(`${first}x`)).status).toBe(404);
  await client.delete(first.replace(/\/evidence.*/, ''));
  expect((await client.get(first)).status).toBe(404);
});
