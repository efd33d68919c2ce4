import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { OfferedServer } from '../../settings/database-settings.ts';
import type { Login } from '../database-session.ts';
import { makeDatabase } from '../sample-server/embedded-database.ts';
import { serveClient } from '../sample-server/serve-client.ts';

export const TEST_LOGIN: Login = { username: 'reader', password: 'only for tests' };

export interface TestDatabase extends AsyncDisposable {
  server: OfferedServer;
  login: Login;
}

/** A database server with one database, "shop", of the given content. */
export async function startTestDatabase(content: string): Promise<TestDatabase> {
  const { username } = TEST_LOGIN;
  const database = makeDatabase({ content, username, databases: ['shop'] });
  const release = await database.take();
  release();
  const sockets = createServer((socket) => {
    socket.on('error', () => {});
    const open = (name: string) => (name === 'shop' ? database : undefined);
    serveClient(socket, TEST_LOGIN, open).catch(() => socket.destroy());
  }).listen(0, '127.0.0.1');
  await once(sockets, 'listening');
  const { port } = sockets.address() as AddressInfo;
  return {
    server: OfferedServer.parse({ id: 'test', name: 'Test', host: '127.0.0.1', port, database: 'shop' }),
    login: TEST_LOGIN,
    async [Symbol.asyncDispose]() {
      sockets.close();
      await database.close();
    },
  };
}
