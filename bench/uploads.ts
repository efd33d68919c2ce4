import { createHash } from 'node:crypto';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { startTestSync } from '#main/features/document-sync/testing/start-sync.ts';
import { startServiceProcess } from '#service/testing/start-service-process.ts';
import { TestClient } from '#service/testing/test-client.ts';
import { createProject, uploadDocuments } from '#service/testing/test-documents.ts';
import type { ServerDocument } from '#shared/service-api/documents.ts';

/**
 * How long 5,000 small files take from the folder until the service has read them. Beside it stands a client
 * that has them in memory, asks for nothing twice and waits for nothing but the answers.
 */

const FILES = 5000;
const BATCH = 50;
const LIMIT_RATIO = 3;

const place = mkdtempSync(join(tmpdir(), 'torvan-bench-'));
const service = await startServiceProcess({ processingWorkers: 4 });
try {
  const client = await TestClient.signedIn(service);
  const direct = await time('client', async (projectId, contents) => {
    const files = contents.map((content, i) => ({ filename: `${i}.txt`, content }));
    for (let i = 0; i < FILES; i += BATCH)
      await uploadDocuments(client, projectId, files.slice(i, i + BATCH));
  });
  const synced = await time('folder', async (projectId, contents) => {
    const folder = join(place, 'documents');
    mkdirSync(folder);
    for (const [i, content] of contents.entries()) writeFileSync(join(folder, `${i}.txt`), content);
    const sync = startTestSync({
      apiBaseUrl: service.address,
      fetch: (url, init) => client.fetch(url, init),
      userDataPath: place,
    });
    await sync.service.start(projectId, folder);
    return sync;
  });
  if (synced.ready > direct.ready * LIMIT_RATIO) process.exitCode = 1;
  console.table({
    'uploaded, s': row(synced.uploaded, direct.uploaded),
    'ready, s': row(synced.ready, direct.ready),
  });

  async function time(
    name: string,
    begin: (projectId: number, contents: string[]) => Promise<{ close(): Promise<void> } | undefined | void>,
  ) {
    const projectId = await createProject(client);
    const contents = Array.from(
      { length: FILES },
      (_, i) => `${name} ${i} ${createHash('md5').update(`${i}`).digest('hex')}`,
    );
    const startedAt = performance.now();
    const running = await begin(projectId, contents);
    const until = async (isDone: (document: ServerDocument) => boolean) => {
      while (true) {
        const documents: ServerDocument[] = (await client.get(`/v2/projects/${projectId}/documents`)).body;
        if (documents.filter(isDone).length === FILES) return (performance.now() - startedAt) / 1000;
        await setTimeout(200);
      }
    };
    const uploaded = await until(({ status }) => status !== 'PENDING');
    const ready = await until(({ status }) => status === 'COMPLETED');
    await running?.close();
    return { uploaded, ready };
  }
} finally {
  await service.stop();
  rmSync(place, { recursive: true });
}

function row(measured: number, direct: number) {
  return {
    measured: Math.round(measured),
    'in memory': Math.round(direct),
    ratio: Math.round(measured / direct),
  };
}
