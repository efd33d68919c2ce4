import { type ChildProcess, spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { globSync, readFileSync } from 'node:fs';
import { cp, mkdir, mkdtemp, rename, rm, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { askIn } from '#service/testing/ask-question.ts';
import { type ServiceProcess, startServiceProcess } from '#service/testing/start-service-process.ts';
import { TestClient } from '#service/testing/test-client.ts';
import { createProject } from '#service/testing/test-documents.ts';
import type { ServerDocument } from '#shared/service-api/documents.ts';
import { startTestSync } from './testing/start-sync.ts';

const root = fileURLToPath(new URL('../../../..', import.meta.url));

let service: ServiceProcess;
let client: TestClient;
let cleanup: AsyncDisposableStack;
let folder: string;
let userDataPath: string;
let projectId: number;
let callsInVain: number;

beforeAll(async () => {
  service = await startServiceProcess();
  client = await TestClient.signedIn(service);
});
afterAll(() => service.stop());

beforeEach(async () => {
  cleanup = new AsyncDisposableStack();
  await client.delete('/dev/trouble');
  const place = await mkdtemp(join(tmpdir(), 'torvan-sync-'));
  cleanup.defer(() => rm(place, { recursive: true, force: true }));
  folder = join(place, '문서');
  userDataPath = join(place, 'user-data');
  await mkdir(folder);
  projectId = await createProject(client);
  callsInVain = 0;
});
afterEach(() => cleanup.disposeAsync());

type TestSync = ReturnType<typeof startTestSync>;

async function open({ beforeTickets = async () => {} } = {}) {
  const sync = startTestSync({
    apiBaseUrl: service.address,
    fetch: async (url, init) => {
      if (url.endsWith('/documents/upload/bulk')) await beforeTickets();
      return client.fetch(url, init).catch((error) => {
        callsInVain++;
        throw error;
      });
    },
    userDataPath,
  });
  cleanup.defer(() => sync.close());
  await sync.service.start(projectId, folder);
  return sync;
}

/** Makes what comes next go wrong, or take its time. */
async function addTrouble(trouble: object): Promise<void> {
  await client.post('/dev/trouble', trouble);
}

/** Long enough for a sudden end in the middle. */
const slowUploads = { method: 'POST', path: '/storage/documents', times: 10_000, delay_ms: 400 };

/** The service knows contents again that other projects have brought, so each project has its own. */
async function writeNumbered(count: number): Promise<void> {
  await mkdir(join(folder, 'numbered'));
  for (let i = 0; i < count; i++) {
    await writeFile(join(folder, 'numbered', `${i}.txt`), `document ${i} of project ${projectId}`);
  }
}

function hashesOfFolder(): string[] {
  const files = globSync('**/*.*', { cwd: folder });
  const hashes = files.map((file) =>
    createHash('md5')
      .update(readFileSync(join(folder, file)))
      .digest('hex'),
  );
  return [...new Set(hashes)].sort();
}

async function listDocuments(): Promise<ServerDocument[]> {
  return (await client.get(`/v2/projects/${projectId}/documents`)).body;
}

/** Waits until the service has read every file; answers what it holds beside them. */
async function untilHeld(): Promise<string[]> {
  const wanted = hashesOfFolder();
  const missing = async () => {
    const ready = (await listDocuments()).filter(({ status }) => status === 'COMPLETED');
    return wanted.filter((hash) => !ready.some(({ md5_hash }) => md5_hash === hash));
  };
  await expect.poll(missing, { interval: 200 }).toEqual([]);
  return (await listDocuments()).map(({ md5_hash }) => md5_hash).filter((hash) => !wanted.includes(hash));
}

test('the sample folder becomes ready, and what changes in it follows', async () => {
  await cp(join(root, 'service/samples'), folder, { recursive: true });
  const sync = await open();
  expect(await untilHeld()).toEqual([]);

  const before = hashesOfFolder();
  await writeFile(join(folder, '회의록', 'new.md'), '# 새 문서');
  await writeFile(join(folder, 'UK office', 'Coffee machine guide.txt'), 'Use the stairs.');
  await rename(join(folder, '계약'), join(folder, '계약 2026'));
  await rm(join(folder, '발표'), { recursive: true });
  await sync.service.refresh(projectId, { source: 'manual_button', mode: 'changed_only' });
  const former = await untilHeld();
  expect(former.every((hash) => before.includes(hash))).toBe(true);
  expect(sync.failures).toEqual([]);
});

test('every trouble of the service passes without a file being lost', async () => {
  await addTrouble({ path: `/v2/projects/${projectId}/documents`, effect: { kind: 'status', status: 503 } });
  await addTrouble({ path: '/documents/upload/bulk', effect: { kind: 'status', status: 429 } });
  await addTrouble({ path: '/documents/upload/bulk', delay_ms: 500, effect: { kind: 'missing_result' } });
  const upload = { method: 'POST', path: '/storage/documents' };
  await addTrouble({ ...upload, times: 2, effect: { kind: 'upload_expired' } });
  await addTrouble({ ...upload, times: 3, effect: { kind: 'status', status: 500 } });
  await addTrouble({ ...upload, effect: { kind: 'storage_full' } });
  await writeNumbered(60);
  const { failures } = await open();
  expect(await untilHeld()).toEqual([]);
  expect(failures).toEqual([]);
});

test('a file that is replaced between its hash and its upload arrives, though it looks the same', async () => {
  const writePrice = async (price: number) => {
    const file = join(folder, 'prices.txt');
    await writeFile(file, `project ${projectId}: ${price}`);
    await utimes(file, 1_700_000_000, 1_700_000_000);
  };
  await writePrice(100);
  const replaced = Promise.withResolvers<void>();
  const { failures } = await open({ beforeTickets: () => writePrice(200).then(replaced.resolve) });
  await replaced.promise;
  await untilHeld();
  expect(failures).toEqual([]);
});

test('a file that replaces another of the same size and time is noticed, over a restart too', async () => {
  /** As an archive does that is unpacked again. */
  const unpack = async (price: number) => {
    const unpacked = join(folder, '..', 'unpacked.txt');
    await writeFile(unpacked, `project ${projectId}: ${price}`);
    await utimes(unpacked, 1_700_000_000, 1_700_000_000);
    await rename(unpacked, join(folder, 'contract.txt'));
  };
  await unpack(100);
  const sync = await open();
  await untilHeld();
  await unpack(200);
  await sync.service.refresh(projectId, { source: 'manual_button', mode: 'changed_only' });
  await untilHeld();
  await sync.close();
  await unpack(300);
  await open();
  await untilHeld();
});

test('a service that disappears in the middle finds everything when it is back', async () => {
  await writeNumbered(150);
  await addTrouble(slowUploads);
  const { failures } = await open();
  await expect.poll(async () => (await listDocuments()).length, { interval: 20 }).toBeGreaterThan(0);
  await service.kill();
  await writeFile(join(folder, 'written meanwhile.txt'), 'offline');
  await expect.poll(() => callsInVain).toBeGreaterThan(2);
  await service.restart();
  expect(await untilHeld()).toEqual([]);
  expect(failures).toEqual([]);
});

test('after sudden ends the next start goes on, with a damaged database too', async () => {
  await writeNumbered(150);
  await addTrouble(slowUploads);
  const countArrived = async () =>
    (await listDocuments()).filter(({ status }) => status !== 'PENDING').length;
  let arrived = 0;
  for (let i = 0; i < 2; i++) {
    const child = startChild();
    await expect.poll(countArrived, { interval: 20 }).toBeGreaterThan(arrived);
    child.kill('SIGKILL');
    await once(child, 'exit');
    arrived = await countArrived();
  }
  await client.delete('/dev/trouble');
  expect(arrived).toBeLessThan(150);
  const database = join(userDataPath, 'doc-sync', 'development-test', `proj_${projectId}.db`);
  expect(readFileSync(database, 'latin1')).toMatch(/^SQLite/);
  await writeFile(database, 'no database');
  const { failures } = await open();
  expect(await untilHeld()).toEqual([]);
  expect(failures).toEqual([]);
});

function startChild(): ChildProcess {
  const cookies = [...client.cookies].map(([name, value]) => `${name}=${value}`).join('; ');
  const project = { apiBaseUrl: service.address, projectId, folder, userDataPath, cookies };
  const program = fileURLToPath(new URL('./testing/sync-until-killed.ts', import.meta.url));
  const args = ['--disable-warning=ExperimentalWarning', program];
  return spawn(process.execPath, [...args, JSON.stringify(project)], { cwd: root, stdio: 'inherit' });
}

test.each([
  ['', (sync: TestSync) => sync.service.refresh(projectId)],
  [
    ', also when that happened while the application was closed',
    async (sync: TestSync) => {
      await sync.close();
      await open();
    },
  ],
])('answers leave out a deleted document while new ones are still to be read%s', async (_when, look) => {
  const lease = join(folder, 'lease.txt');
  await writeFile(lease, `The lease of project ${projectId} ends in May.`);
  await writeFile(join(folder, 'other.txt'), `Another text of project ${projectId}.`);
  const sync = await open();
  await untilHeld();
  const citations = async () => {
    const { id } = (await client.post('/core/conversations', { project_id: projectId })).body;
    return (await askIn(client, id, 'When does the lease end?')).message.search_results ?? [];
  };
  expect(await citations()).toHaveLength(1);
  await rm(lease);
  await writeNumbered(3);
  await look(sync);
  await expect.poll(citations, { interval: 200 }).toEqual([]);
});
