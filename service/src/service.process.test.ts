import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { askQuestion, askWithTools } from './testing/ask-question.ts';
import { type ServiceProcess, startServiceProcess } from './testing/start-service-process.ts';
import { TestClient } from './testing/test-client.ts';
import {
  addDocuments,
  createProject,
  ticketFor,
  untilRead,
  uploadDocuments,
} from './testing/test-documents.ts';

let service: ServiceProcess;
let client: TestClient;
beforeAll(async () => {
  service = await startServiceProcess({ wordDelayMs: 20 });
  client = await TestClient.signedIn(service);
});
afterAll(() => service?.stop());

/** Nothing waits for the end of what the service was sending: Wine does not always tell of it. */
async function killAndRestart(): Promise<void> {
  await service.kill();
  await service.restart();
}

test('accounts and sessions outlive a kill', async () => {
  await client.patch('/users/me', { username: 'Renamed' });
  await killAndRestart();
  expect((await client.get('/users/me')).body.username).toBe('Renamed');
});

test('documents that were being read are read after a kill', async () => {
  const projectId = await createProject(client);
  const files = Array.from({ length: 30 }, (_, i) => ({ filename: `${i}.txt`, content: `Document ${i}` }));
  await uploadDocuments(client, projectId, files);
  await killAndRestart();
  const statuses = (await untilRead(client, projectId)).map(({ status }) => status);
  expect(statuses).toEqual(Array(30).fill('COMPLETED'));
});

test('a question that was being answered is answered after a kill', async () => {
  const projectId = await createProject(client);
  await addDocuments(client, projectId, [{ filename: 'lease.txt', content: '월세는 80만 원이다.' }]);
  const { id } = (await client.post('/core/conversations', { project_id: projectId })).body;
  const question = { content: '월세가 얼마야?', files: [], images: [], client_tools: {}, language: 'ko' };
  const body = JSON.stringify(question);
  await client.fetch(`/core/conversations/${id}/runs`, { method: 'POST', body });
  await killAndRestart();
  const messages = () => client.get(`/core/conversations/${id}`).then((answer) => answer.body.messages);
  await expect.poll(messages).toHaveLength(2);
  expect((await messages())[1].content).toContain('월세는 80만 원');
});

test('a command that was interrupted by a kill is reported and not repeated', async () => {
  const projectId = await createProject(client);
  const { id } = (await client.post('/core/conversations', { project_id: projectId })).body;
  const question = { content: 'Open lab.example.com and click Send', client_tools: { browser: {} } };
  const snapshot = '- RootWebArea "Lab"\n  - button "Send" [ref=e1]';
  const killed = Promise.withResolvers<void>();
  const answer = askWithTools(client, id, question, async ({ tool_name }) => {
    if (tool_name === 'browser_click') {
      await service.kill();
      killed.resolve();
      await new Promise(() => {});
    }
    return { ok: true, result: { url: 'https://lab.example.com', title: 'Lab', snapshot } };
  });
  answer.catch(() => {});
  await killed.promise;
  await service.restart();
  const messages = () => client.get(`/core/conversations/${id}`).then(({ body }) => body.messages);
  await expect.poll(messages).toHaveLength(2);
  expect((await messages())[1].content).toMatch(/Opened "Lab"[\s\S]*can't tell whether "click Send"/);
});

test('documents are read anew where their index is damaged, and questions are told so', async () => {
  const projectId = await createProject(client);
  await addDocuments(client, projectId, [{ filename: 'pump.txt', content: 'The pump weighs 12 kilograms.' }]);
  await service.kill();
  await writeFile(join(service.folder, 'search.db'), 'no database');
  await service.restart();
  await untilRead(client, projectId);
  expect((await askQuestion(client, projectId, 'How heavy is the pump?')).message.content).toContain(
    '12 kilo',
  );

  // Its ticket is there, and its content not yet.
  const ticket = ticketFor(projectId, { filename: 'bus.txt', content: 'The bus leaves at noon.' });
  await client.post('/documents/upload/bulk', { documents: [ticket] });
  const { message } = await askQuestion(client, projectId, 'When does the bus leave?');
  expect(message.content).toBe("The documents read so far don't say, but 1 more is still being read.");
});

test('a service ends with whoever started it', async () => {
  const script = `
    import { startServiceProcess } from './start-service-process.ts';
    const { address, folder } = await startServiceProcess();
    console.log(JSON.stringify({ address, folder }));`;
  const folder = fileURLToPath(new URL('./testing', import.meta.url));
  const starter = spawn(process.execPath, ['--input-type=module-typescript', '--eval', script], {
    cwd: folder,
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const [line] = await once(starter.stdout, 'data');
  const { address } = JSON.parse(line);
  expect((await fetch(address)).status).toBe(404);
  starter.kill('SIGKILL');
  await expect.poll(() => fetch(address).catch(() => 'gone')).toBe('gone');
});
