import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { SAMPLE_LOGIN } from '#service/databases/sample-server/sample-login.ts';
import { askQuestion } from '#service/testing/ask-question.ts';
import { testSettings } from '#service/testing/start-service.ts';
import { TestClient } from '#service/testing/test-client.ts';
import { addDocuments, createProject } from '#service/testing/test-documents.ts';
import { build } from '../building/build.ts';
import { startService } from './service.ts';

test('a service with a damaged database is never ready', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'torvan-damaged-'));
  writeFileSync(join(folder, 'service.db'), 'This is no database.'.repeat(100));
  const { ready, stop } = await startService(folder, { print() {} });
  await expect(ready).rejects.toThrow('did not start');
  await stop();
  rmSync(folder, { recursive: true, force: true, maxRetries: 10 });
});

test('a built service reads documents and databases, and answers, in the threads of its sources', async () => {
  await build();
  const folder = mkdtempSync(join(tmpdir(), 'torvan-built-'));
  const settings = testSettings({});
  const env = { TORVAN_SERVICE_SETTINGS: JSON.stringify(settings) };
  const { address, stop } = await startService(folder, { isBuilt: true, env, print() {} });
  const client = await TestClient.signedIn({ address, account: settings.firstAccount });
  const projectId = await createProject(client);
  await addDocuments(client, projectId, [{ filename: 'lease.txt', content: 'The rent is 800 euros.' }]);
  const { message } = await askQuestion(client, projectId, 'How much is the rent?');
  expect(JSON.stringify(message)).toContain('800 euros');
  const signedIn = await client.put('/databases/servers/sample/account', SAMPLE_LOGIN);
  expect(signedIn.body).toMatchObject({ state: 'ready' });
  await stop();
  rmSync(folder, { recursive: true, force: true, maxRetries: 10 });
});
