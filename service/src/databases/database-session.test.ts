/*
 * Tests how DatabaseSession.open copes with servers that are unencrypted, malformed, endless or
 * silent. A small local server answers the request for encryption and then leaves the rest to each
 * test, which writes raw protocol messages. In each case opening must reject as unavailable, and
 * some tests also watch what reached the server or when the connection closed.
 */
import { once } from 'node:events';
import { type AddressInfo, createServer, type Socket } from 'node:net';
import { TLSSocket } from 'node:tls';
import { expect, test } from 'vitest';
import { companyCertificate } from '#shared/testing/company-certificate.ts';
import { OfferedServer } from '../settings/database-settings.ts';
import { DatabaseSession } from './database-session.ts';

const login = { username: 'mina', password: 'secret' };

/** A server of which only the very beginning is PostgreSQL: whether it takes encryption. */
async function startServer(hasTls: boolean, serve: (socket: Socket) => void) {
  const server = createServer((socket) => {
    // The client may break off at any moment, and a socket error without a listener would end the
    // test process.
    socket.on('error', () => {});
    const take = (socket: Socket) => {
      socket.on('error', () => {});
      serve(socket);
    };
    // The first message asks for encryption.
    socket.once('data', () => {
      // In the PostgreSQL protocol a single byte answers here: S agrees to encryption and N
      // declines it.
      socket.write(hasTls ? 'S' : 'N');
      take(hasTls ? new TLSSocket(socket, { isServer: true, ...companyCertificate }) : socket);
    });
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  return { port, [Symbol.dispose]: () => server.close() };
}

/**
 * Builds a protocol message: one byte for the type, then a length that counts itself but not the
 * type, then the numbers. R with 3 becomes the letter R, the length 8 and the number 3, nine bytes
 * in all.
 */
function message(type: string, ...numbers: number[]): Buffer {
  const body = Buffer.alloc(4 + 4 * numbers.length);
  for (const [i, number] of [body.length, ...numbers].entries()) body.writeInt32BE(number, 4 * i);
  return Buffer.concat([Buffer.from(type), body]);
}

// The password may go out in one case only: over encryption, with settings that do not ask for a
// verified certificate. A server without encryption never hears it, not even with the unverified
// setting.
test.each([
  { hasTls: true, tls: 'verified', isTold: false },
  { hasTls: false, tls: 'verified', isTold: false },
  { hasTls: false, tls: 'unverified', isTold: false },
  { hasTls: true, tls: 'unverified', isTold: true },
] as const)(
  'a server with encryption: $hasTls, settings: $tls, hears the password: $isTold',
  async ({ hasTls, tls, isTold }) => {
    let heard = '';
    using server = await startServer(hasTls, (socket) => {
      // Asks for the password in the clear.
      socket.once('data', () => socket.write(message('R', 3)));
      socket.on('data', (data) => {
        heard += data;
        // Hanging up after the password makes opening fail in this case too, so one expectation
        // serves all four rows.
        if (heard.includes('secret')) socket.destroy();
      });
    });
    const offered = OfferedServer.parse({ id: 'a', name: 'A', host: '127.0.0.1', port: server.port, tls });
    await expect(DatabaseSession.open(offered, login, 'shop')).rejects.toMatchObject({
      reason: 'unavailable',
    });
    expect(heard.includes('secret')).toBe(isTold);
  },
);

// R with 0 accepts the sign-in. In the second case the bytes after the length of D are read as a
// count of cells, here -1, and the E of the third has no fields and no closing zero.
test.each([
  { says: 'an unknown way to sign in', answer: message('R', 99) },
  { says: 'a row of less than no cells', answer: Buffer.concat([message('R', 0), message('D', -1)]) },
  { says: 'an error without an end', answer: message('E') },
])('a server that says $says is given up', async ({ answer }) => {
  using server = await startServer(true, (socket) => socket.once('data', () => socket.write(answer)));
  const { port } = server;
  const offered = { id: 'a', name: 'A', host: '127.0.0.1', port, tls: 'unverified', timeoutMs: 1 };
  await expect(DatabaseSession.open(OfferedServer.parse(offered), login, 'shop')).rejects.toMatchObject({
    reason: 'unavailable',
  });
});

test('a server that goes on and on is given up before it fills the memory', async () => {
  // One message has 9 bytes, so a chunk is 900,000 bytes. Repeating it keeps the server sending
  // without ever finishing the start of the session.
  const settings = Buffer.concat(Array(100_000).fill(message('S', 0)));
  let sent = 0;
  using server = await startServer(true, (socket) => {
    const send = () => {
      // The loop ends when write returns false, which means that the chunk was taken but the
      // buffer is full. The line after the loop counts that chunk, and drain starts the next
      // round.
      while (socket.writable && socket.write(settings)) sent += settings.length;
      sent += settings.length;
    };
    socket.on('drain', send).once('data', send);
  });
  const { port } = server;
  // The time allowed is long, so that the limit on received bytes ends the connection and not the
  // clock.
  const offered = { id: 'a', name: 'A', host: '127.0.0.1', port, tls: 'unverified', timeoutMs: 60_000 };
  await expect(DatabaseSession.open(OfferedServer.parse(offered), login, 'shop')).rejects.toMatchObject({
    reason: 'unavailable',
  });
  // The thread counts its bytes only every 50 ms and stops above 100 MB, so the bound leaves room
  // for what arrives in between and what waits in buffers.
  expect(sent).toBeLessThan(500_000_000);
});

test('whoever stops a question waits for no answer of a server', async () => {
  const stopping = new AbortController();
  const isReady = Buffer.from([...Buffer.from('Z'), 0, 0, 0, 5, ...Buffer.from('I')]);
  const { promise: left, resolve: leave } = Promise.withResolvers<void>();
  using server = await startServer(true, (socket) => {
    socket.on('close', () => leave());
    socket.once('data', () => {
      socket.write(Buffer.concat([message('R', 0), isReady]));
      // The first statement, which is never answered.
      socket.once('data', () => stopping.abort());
    });
  });
  const { port } = server;
  // With ten minutes allowed, only the abort can end the wait within the test.
  const offered = { id: 'a', name: 'A', host: '127.0.0.1', port, tls: 'unverified', timeoutMs: 600_000 };
  await expect(
    DatabaseSession.open(OfferedServer.parse(offered), login, 'shop', stopping.signal),
  ).rejects.toMatchObject({ reason: 'unavailable' });
  // Rejecting is not enough: the connection has to close as well, or this promise stays open and
  // the test runs into its time limit.
  await left;
});
