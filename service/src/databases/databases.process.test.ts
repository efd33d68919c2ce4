/*
 * These tests drive a running service over HTTP against a real database server, from signing in to
 * a server through refusals and timeouts to restarts. Most of them share one database, one service
 * and one signed-in client, so an account that one test stores is still there for the next. The
 * first test expects no account yet and therefore has to run before the others; those after it
 * store the account they need themselves. Tests that need other settings start a service of their
 * own, and one goes past HTTP and opens a `DatabaseSession` directly.
 */
import { once } from 'node:events';
import { readdir, readFile, rm } from 'node:fs/promises';
import { type AddressInfo, connect, createServer } from 'node:net';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openServer } from '../http/open-server.ts';
import { startService } from '../service.ts';
import {
  makeDataFolder,
  startTestService,
  type TestService,
  type TestSettings,
  testSettings,
} from '../testing/start-service.ts';
import { TestClient } from '../testing/test-client.ts';
import { DatabaseSession } from './database-session.ts';
import { SAMPLE_LOGIN } from './sample-server/sample-login.ts';
import { startTestDatabase, type TestDatabase } from './testing/start-test-database.ts';

let database: TestDatabase;
let service: TestService;
let client: TestClient;
// The order matters: the service's settings contain the address of the database, and the client
// signs in to the running service.
beforeAll(async () => {
  database = await startTestDatabase('create table parts (name text)');
  service = await startTestService({ databases: { servers: [database.server] } });
  client = await TestClient.signedIn(service);
});
// The service stops first, so that it doesn't lose its database while it still runs.
afterAll(async () => {
  await service.stop();
  await database[Symbol.asyncDispose]();
});

/**
 * The `test` in the path is the id of the test database's server.
 */
const account = '/databases/servers/test/account';

/**
 * Makes a second person at the shared service, to show what one person's sign-in means for
 * another. The login repeats the password of the first request.
 */
async function signUp(email: string): Promise<TestClient> {
  const other = new TestClient(service);
  await other.post('/auth/email/send', { receiver_email: email, password: 'long enough', language: 'en' });
  await other.post('/auth/login', { email, password: 'long enough' });
  return other;
}

test('people sign in to a server with their own account, and out again', async () => {
  const before = await client.get('/databases/servers');
  expect(before.body.servers[0]).toMatchObject({ id: 'test', state: 'login_required', username: null });

  const signedIn = await client.put(account, database.login);
  expect(signedIn.body).toMatchObject({ state: 'ready', username: 'reader' });
  expect(signedIn.body.databases).toEqual([{ name: 'shop', state: 'pending' }]);
  // The whole reply is searched as text, so the password would be found in any field, however
  // deeply nested.
  expect(JSON.stringify(signedIn.body)).not.toContain(database.login.password);

  // Accounts belong to a person: somebody else still has to sign in to the same server and sees
  // none of its databases.
  const stranger = await signUp('stranger@torvan.example');
  const seen = await stranger.get('/databases/servers');
  expect(seen.body.servers[0]).toMatchObject({ state: 'login_required', username: null, databases: [] });

  const out = await client.delete(account);
  expect(out.body).toMatchObject({ state: 'login_required', username: null, databases: [] });
});

test('what a server refuses replaces no account that works', async () => {
  await client.put(account, database.login);
  // The refusals arise in different places. An unknown database counts as `permission` in the
  // session, not as `login`, yet the reply has to be the same. The zero character is refused by
  // `DatabaseSession.open` before a thread starts; otherwise the name would end after "reader",
  // and the rest would set an option that lifts the time limit.
  for (const signIn of [
    { username: 'reader', password: 'a guess' },
    { username: 'reader', password: '' },
    { ...database.login, initial_database: 'unknown' },
    { ...database.login, username: 'reader\0options\0-c statement_timeout=0' },
  ]) {
    const refused = await client.put(account, signIn);
    expect(refused).toMatchObject({ status: 422, body: { error_code: 'database_sign_in_refused' } });
  }
  // The check sends no login, so it can only succeed with the stored account, which the four
  // refusals must have left alone.
  const checked = await client.post('/databases/servers/test/check');
  expect(checked.body).toMatchObject({ state: 'ready', username: 'reader' });
});

test('the sample server has several databases', async () => {
  // A busy machine makes them for longer than a query may take.
  const names = async () => {
    // While the databases aren't ready, a reply without a list gives undefined here, which lets
    // the poll go on instead of throwing.
    const { body } = await client.put('/databases/servers/sample/account', SAMPLE_LOGIN);
    return body.databases?.map(({ name }: { name: string }) => name);
  };
  await expect.poll(names).toEqual(['orders', 'payroll', 'stock']);
});

test('no file of the service holds a password in the clear', async () => {
  await client.put(account, database.login);
  for (const name of await readdir(service.folder)) {
    // The prefix also covers files whose names go on after `service.db`.
    if (!name.startsWith('service.db')) continue;
    const content = await readFile(join(service.folder, name));
    // The raw bytes are searched, since the file needn't be text. The name is only the message if
    // the test fails.
    expect(content.includes(database.login.password), name).toBe(false);
  }
});

test('a server that accepts and never answers is given up', async () => {
  // Connections are accepted, but no listener ever writes to them. Port 0 lets the system choose a
  // free one.
  const silent = createServer().listen(0, '127.0.0.1');
  await once(silent, 'listening');
  const { port } = silent.address() as AddressInfo;
  // One server is silent, the other has nothing listening. For the silent one, `open` waits at
  // most 200 + 1000 = 1200 ms for the connection, then ends the thread, which counts as
  // `unavailable`.
  const servers = [
    { id: 'silent', name: 'Silent', host: '127.0.0.1', port, timeoutMs: 200 },
    { id: 'gone', name: 'Gone', host: '127.0.0.1', port: 1 },
  ];
  const other = await startTestService({ databases: { servers } });
  try {
    const visitor = await TestClient.signedIn(other);
    for (const { id } of servers) {
      const refused = await visitor.put(`/databases/servers/${id}/account`, database.login);
      expect(refused).toMatchObject({ status: 502, body: { error_code: 'database_unreachable' } });
    }
  } finally {
    await other.stop();
    silent.close();
  }
});

test('what a server has answered stays although it takes leave with nonsense', async () => {
  // In the PostgreSQL protocol, a client takes leave with a message of type `X`.
  const isFarewell = (data: Buffer) => data[0] === 'X'.charCodeAt(0);
  const rowOfLessThanNoCells = Buffer.from([...Buffer.from('D'), 0, 0, 0, 6, 255, 255]);
  // A relay between the session and the real database: it passes on everything in both directions,
  // except that it answers the farewell itself with an invalid row.
  await using server = createServer((socket) => {
    const behind = connect(database.server.port, '127.0.0.1');
    behind.on('data', (data) => socket.write(data)).on('error', () => {});
    socket.on('data', (data) => {
      if (isFarewell(data)) socket.write(rowOfLessThanNoCells);
      else behind.write(data);
    });
    // The database never receives the farewell, so its connection has to be closed from here. The
    // empty error listeners keep a broken connection from crashing the test process.
    socket.on('error', () => {}).on('close', () => behind.destroy());
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  // The `await` before the query matters: the rows have to arrive before leaving the function
  // disposes of the session and triggers the farewell. The promise resolves only after that, so an
  // error while closing would show up here.
  const ask = async () => {
    await using session = await DatabaseSession.open({ ...database.server, port }, database.login, 'shop');
    return await session.query('select count(*)::text as parts from parts');
  };
  await expect(ask()).resolves.toEqual([{ parts: '0' }]);
});

test('accounts outlive a restart, and servers that are no longer offered are shown as stopped', async () => {
  const folder = await makeDataFolder();
  // Each run starts a new service on the same folder and closes it afterwards, so only what is
  // stored there gets from one run to the next.
  const run = async (databases: TestSettings['databases'], work: (client: TestClient) => Promise<void>) => {
    const settings = testSettings({ databases });
    const server = await openServer(0);
    const { address, close } = await startService({
      folder,
      server,
      settings,
      isDevelopment: false,
      print() {},
    });
    await work(await TestClient.signedIn({ address, account: settings.firstAccount }));
    await close();
  };
  await run({ servers: [database.server] }, async (client) => {
    await client.put(account, database.login);
  });
  // No password is sent this time, so the account must come from the folder.
  await run({ servers: [database.server] }, async (client) => {
    const { body } = await client.post('/databases/servers/test/check');
    expect(body).toMatchObject({ state: 'ready', username: 'reader' });
  });
  // A server can vanish from the settings or stay there marked as stopped; both have to look the
  // same. The sample server is off because the expected array must also match in length.
  for (const servers of [[], [{ ...database.server, isStopped: true }]]) {
    await run({ servers, hasSampleServer: false }, async (client) => {
      const { body } = await client.get('/databases/servers');
      expect(body.servers).toMatchObject([
        { id: 'test', name: 'Test', state: 'stopped', username: 'reader' },
      ]);
      // Even the right login gets 502 here, not the 422 of a refused one.
      expect(await client.put(account, database.login)).toMatchObject({ status: 502 });
    });
  }
  await run({ isEnabled: false }, async (client) => {
    const { status, body } = await client.get('/databases/servers');
    expect([status, body.error_code]).toEqual([403, 'databases_disabled']);
  });
  // The list names only somebody else, so every route has to refuse this client, including the one
  // that would delete the account.
  await run({ servers: [database.server], onlyFor: ['somebody@torvan.example'] }, async (client) => {
    const calls = [
      client.get('/databases/servers'),
      client.put(account, database.login),
      client.post('/databases/servers/test/check'),
      client.delete(account),
    ];
    for (const { status, body } of await Promise.all(calls))
      expect([status, body.error_code]).toEqual([403, 'databases_not_allowed']);
  });
  await rm(folder, { recursive: true });
});
