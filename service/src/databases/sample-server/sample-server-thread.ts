import { createServer } from 'node:net';
import { parentPort } from 'node:worker_threads';
import { type EmbeddedDatabase, makeDatabase } from './embedded-database.ts';
import { sampleData } from './sample-data.ts';
import { SAMPLE_LOGIN } from './sample-login.ts';
import { serveClient } from './serve-client.ts';

const IDLE_MS = 10 * 60_000;

const contents: ReadonlyMap<string, string> = new Map(Object.entries(sampleData));
const opened = new Map<string, Promise<EmbeddedDatabase>>();

/** Made when somebody first connects to it; undefined if there is none of the name. */
function openDatabase(name: string): Promise<EmbeddedDatabase> | undefined {
  const content = contents.get(name);
  if (content === undefined) return undefined;
  const { username } = SAMPLE_LOGIN;
  const opening = opened.get(name) ?? makeDatabase({ content, username, databases: [...contents.keys()] });
  opened.set(name, opening);
  return opening;
}

let clients = 0;
let ending: NodeJS.Timeout | undefined;

const server = createServer((socket) => {
  clients++;
  clearTimeout(ending);
  socket.on('close', () => {
    clients--;
    // The databases take hundreds of megabytes, and start again when they are needed.
    if (clients === 0) ending = setTimeout(() => process.exit(), IDLE_MS);
  });
  // Clients may go at any time.
  socket.on('error', () => {});
  serveClient(socket, SAMPLE_LOGIN, openDatabase)
    .catch(() => socket.destroy())
    // Whoever has signed in is going to ask all of them.
    .then(() => opened.size > 0 && [...contents.keys()].map(openDatabase));
});
server.listen(0, '127.0.0.1', () => {
  const address = server.address();
  if (typeof address === 'object') parentPort?.postMessage(address?.port);
});
