import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { closeSync, openSync, rmSync, writeSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import type { Readable } from 'node:stream';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';
import { testSettings } from '../testing/start-service.ts';
import { TestClient } from '../testing/test-client.ts';
import { addDocuments, createProject, sendFile, ticketFor, untilRead } from '../testing/test-documents.ts';

const settings = testSettings({ wordDelayMs: 50 });

/** A name space of its own lets anybody mount a small disk, where the system has them. */
const inNamespace = ['--user', '--map-root-user', '--mount'];
const canMount =
  process.platform === 'linux' &&
  spawnSync('unshare', [...inNamespace, 'mount', '-t', 'tmpfs', 'tmpfs', tmpdir()]).status === 0;

test.skipIf(!canMount)('a service outlives a full disk and goes on when there is room', async () => {
  await using cleanup = new AsyncDisposableStack();
  const disk = cleanup.adopt(await mkdtemp(join(tmpdir(), 'torvan-disk-')), (path) =>
    rm(path, { recursive: true }),
  );
  const mountAndStart =
    'mount -t tmpfs -o size=8m tmpfs "$0" && exec "$1" "$2" --data "$0/data" --port 0 --dev';
  const main = fileURLToPath(new URL('../main.ts', import.meta.url));
  const child = spawn('unshare', [...inNamespace, 'sh', '-c', mountAndStart, disk, process.execPath, main], {
    env: { ...process.env, TORVAN_SERVICE_SETTINGS: JSON.stringify(settings) },
    // By the channel it learns when this process has gone.
    stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
  });
  cleanup.defer(async () => {
    if (child.exitCode === null && child.kill('SIGKILL')) await once(child, 'exit');
  });
  const complaints: string[] = [];
  createInterface(child.stderr as Readable).on('line', (line) => complaints.push(line));
  const [greeting] = await once(createInterface(child.stdout as Readable), 'line');
  const address = /http:\S+(?=,)/.exec(greeting)?.[0] ?? '';

  const client = await TestClient.signedIn({ address, account: settings.firstAccount });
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
  const tickets = files.map((file) => ticketFor(projectId, file));
  const { results } = (await client.post('/documents/upload/bulk', { documents: tickets })).body;

  const answer = await ask();
  const filler = `/proc/${child.pid}/root${disk}/filler`;
  fill(filler);
  expect(await answer.text()).toContain('"error_type":"storage_full"');
  expect((await ask()).status).toBe(507);
  const refusal = await sendFile(results[0], files[0]?.content ?? '');
  expect([refusal.status, await refusal.text()]).toEqual([
    507,
    expect.stringContaining('InsufficientStorage'),
  ]);
  expect((await client.get(`/v2/projects/${projectId}/documents`)).status).toBe(200);
  expect(complaints.filter((line) => line.includes('disk is full'))).toHaveLength(1);

  rmSync(filler);
  for (const [i, { content }] of files.entries())
    expect((await sendFile(results[i], content)).status).toBe(200);
  const statuses = (await untilRead(client, projectId)).map(({ status }) => status);
  expect(statuses).toEqual(['COMPLETED', 'COMPLETED', 'COMPLETED']);
  await expect
    .poll(async () => (await client.get(`/core/conversations/${id}`)).body.messages)
    .toMatchObject([{ role: 'user' }, { content: expect.stringContaining('80만 원') }]);
});

function fill(path: string): void {
  const file = openSync(path, 'w');
  try {
    while (true) writeSync(file, Buffer.alloc(4096));
  } catch {
    closeSync(file);
  }
}
