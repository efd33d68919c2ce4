import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { openServer } from '#service/http/open-server.ts';
import { startService } from '#service/service.ts';
import { ServiceSettings } from '#service/settings/service-settings.ts';
import { readSampleFiles } from '#service/testing/sample-files.ts';
import { TestClient } from '#service/testing/test-client.ts';
import { createProject, type TestFile, untilRead, uploadDocuments } from '#service/testing/test-documents.ts';

const BATCH = 50;

/** A service in this process, so that its computing time can be told, and somebody who is signed in to it. */
export async function startServiceHere() {
  const folder = mkdtempSync(join(tmpdir(), 'torvan-bench-'));
  const settings = ServiceSettings.parse({ passwordCost: 2, wordDelayMs: 0 });
  const server = await openServer(0);
  const service = await startService({ folder, server, isDevelopment: false, settings, print() {} });
  return {
    client: await TestClient.signedIn({ ...service, account: settings.firstAccount }),
    async close() {
      await service.close();
      rmSync(folder, { recursive: true });
    },
  };
}

/** As many documents as asked for, from the samples whose names match. */
export function makeDocuments(count: number, names = /./): TestFile[] {
  const samples = readSampleFiles().filter((file) => !file.content_type && names.test(file.filename));
  return Array.from({ length: count }, (_, i) => {
    const file = samples[i % samples.length] as TestFile;
    // A number at its end makes every copy a document of its own; none of the formats minds.
    const end = Buffer.from(`\n${i}\n`);
    return { ...file, content: Buffer.concat([Buffer.from(file.content as Buffer), end]) };
  });
}

/** Puts them into a project of their own and waits until all have been read. */
export async function addAll(client: TestClient, files: readonly TestFile[]): Promise<number> {
  const id = await createProject(client);
  for (let i = 0; i < files.length; i += BATCH) await uploadDocuments(client, id, files.slice(i, i + BATCH));
  const documents = await untilRead(client, id, 1000);
  const failed = documents.filter(({ status }) => status === 'FAILED').length;
  if (failed > 0) throw new Error(`${failed} documents could not be read`);
  return id;
}
