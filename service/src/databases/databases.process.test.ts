import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestService, type TestService } from '../testing/start-service.ts';
import { TestClient } from '../testing/test-client.ts';
import { SAMPLE_LOGIN } from './sample-server/sample-login.ts';

let service: TestService;
let client: TestClient;
beforeAll(async () => {
  service = await startTestService();
  client = await TestClient.signedIn(service);
});
afterAll(() => service.stop());

const account = '/databases/servers/sample/account';

test('people sign in to a server with their own account, and out again', async () => {
  const before = await client.get('/databases/servers');
  expect(before.body.servers).toMatchObject([{ id: 'sample', state: 'login_required', username: null }]);

  const signedIn = await client.put(account, SAMPLE_LOGIN);
  expect(signedIn.body).toMatchObject({ state: 'ready', username: SAMPLE_LOGIN.username });
  expect(signedIn.body.databases).toContainEqual({ name: 'orders', state: 'pending' });
  expect(JSON.stringify(signedIn.body)).not.toContain(SAMPLE_LOGIN.password);

  // A wrong password replaces nothing.
  const refused = await client.put(account, { username: 'somebody', password: 'guess' });
  expect(refused).toMatchObject({ status: 422, body: { error_code: 'database_sign_in_refused' } });
  const checked = await client.post('/databases/servers/sample/check');
  expect(checked.body).toMatchObject({ state: 'ready', username: SAMPLE_LOGIN.username });

  expect((await client.delete(account)).body).toMatchObject({ state: 'login_required', databases: [] });
});

test('no file of the service holds a password in the clear', async () => {
  await client.put(account, SAMPLE_LOGIN);
  for (const name of await readdir(service.folder)) {
    if (!name.startsWith('service.db')) continue;
    const content = await readFile(join(service.folder, name));
    expect(content.includes(SAMPLE_LOGIN.password), name).toBe(false);
  }
});
