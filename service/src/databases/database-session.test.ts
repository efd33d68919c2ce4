import { once } from 'node:events';
import { type AddressInfo, createServer, type Socket } from 'node:net';
import { TLSSocket } from 'node:tls';
import { expect, test } from 'vitest';
import { companyCertificate } from '#shared/testing/company-certificate.ts';
import { OfferedServer } from '../settings/database-settings.ts';
import { DatabaseSession } from './database-session.ts';

/** Asks for a password in the clear, and answers with all that clients have told. */
async function startListener(hasTls: boolean) {
  let heard = '';
  const listen = (socket: Socket) => {
    socket.on('error', () => {});
    socket.once('data', () => socket.write(Buffer.from('R\0\0\0\x08\0\0\0\x03', 'latin1')));
    socket.on('data', (data) => {
      heard += data;
      if (heard.includes('secret')) socket.destroy();
    });
  };
  const server = createServer((socket) => {
    socket.on('error', () => {});
    // The first message asks for encryption.
    socket.once('data', () => {
      socket.write(hasTls ? 'S' : 'N');
      listen(hasTls ? new TLSSocket(socket, { isServer: true, ...companyCertificate }) : socket);
    });
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  return { port, heard: () => heard, [Symbol.dispose]: () => server.close() };
}

test.each([
  { hasTls: true, tls: 'verified', isTold: false },
  { hasTls: false, tls: 'verified', isTold: false },
  { hasTls: false, tls: 'unverified', isTold: false },
  { hasTls: true, tls: 'unverified', isTold: true },
] as const)(
  'a server with encryption: $hasTls, settings: $tls, hears the password: $isTold',
  async ({ hasTls, tls, isTold }) => {
    using listener = await startListener(hasTls);
    const { port } = listener;
    const server = OfferedServer.parse({ id: 'a', name: 'A', host: '127.0.0.1', port, tls });
    const login = { username: 'mina', password: 'secret' };
    await expect(DatabaseSession.open(server, login, 'shop')).rejects.toMatchObject({
      reason: 'unavailable',
    });
    expect(listener.heard().includes('secret')).toBe(isTold);
  },
);
