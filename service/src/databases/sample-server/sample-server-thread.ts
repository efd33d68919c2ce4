import { createServer } from 'node:net';
import { parentPort } from 'node:worker_threads';
import { openSampleDatabase } from './sample-databases.ts';
import { SAMPLE_LOGIN } from './sample-login.ts';
import { serveClient } from './serve-client.ts';

const server = createServer((socket) => {
  // Clients may go at any time.
  socket.on('error', () => {});
  serveClient(socket, SAMPLE_LOGIN, openSampleDatabase).catch(() => socket.destroy());
});
server.listen(0, '127.0.0.1', () => {
  const address = server.address();
  if (typeof address === 'object') parentPort?.postMessage(address?.port);
});
