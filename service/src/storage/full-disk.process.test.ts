import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { closeSync, openSync, rmSync, writeSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import type { Readable } from 'node:stream';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';
import { canMount, mounting } from '#scripts/lib/test-programs.ts';
import { processesWith } from '#scripts/running/processes.ts';
import { testSettings } from '../testing/start-service.ts';
import { TestClient } from '../testing/test-client.ts';
import { addDocuments, createProject, sendFile, ticketFor, untilRead } from '../testing/test-documents.ts';

const settings = testSettings({ wordDelayMs: 50 });

/** The service starts again after a kill, on the same disk, and ends for good when this process lets go of it. */
const mountAndServe =
  'mount -t tmpfs -o size=8m tmpfs "$0" && while "$1" "$2" --data "$0/data" --port 0 --dev; [ $? -gt 128 ]; do :; done';

test.skipIf(!canMount())('a service outlives a full disk and goes on when there is room', async () => {
  await using cleanup = new AsyncDisposableStack();
  const disk = cleanup.adopt(await mkdtemp(join(tmpdir(), 'torvan-disk-')), (path) =>
    rm(path, { recursive: true }),
  );
  const main = fileURLToPath(new URL('../main.ts', import.meta.url));
  const [program, ...args] = mounting;
  const child = spawn(program, [...args, 'sh', '-c', mountAndServe, disk, process.execPath, main], {
    env: { ...process.env, TORVAN_SERVICE_SETTINGS: JSON.stringify(settings) },
    // By the channel it learns when this process has gone.
    stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
  });
  cleanup.defer(async () => {
    if (child.exitCode !== null) return;
    child.disconnect();
    await once(child, 'exit');
  });
  const complaints: string[] = [];
  createInterface(child.stderr as Readable).on('line', (line) => complaints.push(line));
  const output = createInterface(child.stdout as Readable);
  const untilReady = async () => {
    const [greeting] = await Promise.race([once(output, 'line'), once(child, 'exit')]);
    return { address: /http:\S+(?=,)/.exec(greeting)?.[0] ?? 'no service' };
  };

  let client = await TestClient.signedIn({ ...(await untilReady()), account: settings.firstAccount });
  const projectId = await createProject(client);
  await addDocuments(client, projectId, [{ filename: 'lease.txt', content: '월세는 80만 원이다.' }]);
  const { id } = (await client.post('/core/conversations', { project_id: projectId })).body;
  const ask = () => {
    const question = { content: '월세가 얼마야?', files: [], images: [], client_tools: {}, language: 'ko' };
    return client.fetch(`/core/conversations/${id}/runs`, {
      method: 'POST',
      body: JSON.stringify(question),
    });
  };
  const files = ['one', 'two'].map((text) => ({ filename: `${text}.txt`, content: text.repeat(30_000) }));
  const documents = files.map((file) => ticketFor(projectId, file));
  const takeTickets = async () => (await client.post('/documents/upload/bulk', { documents })).body.results;
  const [ticket] = await takeTickets();

  // It still runs when the service ends.
  const runs = { path: '/core/conversations/*/runs', effect: { kind: 'run', fails: false } };
  await client.post('/dev/trouble', { ...runs, delay_ms: 600_000 });
  const job = { title: '월세', prompt: '월세가 얼마야?', cron: '0 9 1 1 *', timezone: 'Asia/Seoul' };
  const { body: planned } = await client.post('/core/scheduled-jobs', { ...job, project_id: projectId });
  await client.post(`/core/scheduled-jobs/${planned.id}/run`);

  const answer = await ask();
  const filler = `/proc/${child.pid}/root${disk}/filler`;
  fill(filler);
  expect(await answer.text()).toContain('"error_type":"storage"');
  expect((await ask()).status).toBe(507);
  const refusal = await sendFile(ticket, files[0]?.content ?? '');
  expect([refusal.status, await refusal.text()]).toEqual([
    507,
    expect.stringContaining('InsufficientStorage'),
  ]);
  expect((await client.get(`/v2/projects/${projectId}/documents`)).status).toBe(200);
  expect(complaints.filter((line) => line.includes('disk is full'))).toHaveLength(1);

  const isReady = untilReady();
  const { cookies } = client;
  for (const { id, command } of await processesWith(disk)) {
    if (command.startsWith(process.execPath)) process.kill(id, 'SIGKILL');
  }
  client = new TestClient(await isReady);
  for (const [name, value] of cookies) client.cookies.set(name, value);
  expect((await client.get('/users/me')).status).toBe(200);

  rmSync(filler);
  const tickets = await takeTickets();
  for (const [i, { content }] of files.entries())
    expect((await sendFile(tickets[i], content)).status).toBe(200);
  const statuses = (await untilRead(client, projectId)).map(({ status }) => status);
  expect(statuses).toEqual(['COMPLETED', 'COMPLETED', 'COMPLETED']);
  await expect
    .poll(async () => (await client.get(`/core/conversations/${id}`)).body.messages)
    .toMatchObject([{ role: 'user' }, { content: expect.stringContaining('80만 원') }]);
  await expect
    .poll(async () => (await client.get('/core/scheduled-jobs/runs')).body.runs)
    .toMatchObject([{ status: 'completed' }]);
});

function fill(path: string): void {
  const file = openSync(path, 'w');
  try {
    while (true) writeSync(file, Buffer.alloc(4096));
  } catch {
    closeSync(file);
  }
}
