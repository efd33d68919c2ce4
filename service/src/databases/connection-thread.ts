import { Socket } from 'node:net';
import { parentPort, workerData } from 'node:worker_threads';
import { Client } from 'pg';
import type { Answer, Connection, Request } from './database-session.ts';

/** Far more than the structure of a large database takes. */
const MAX_BYTES = 100_000_000;
const COUNTED_EVERY_MS = 50;

const { login, database, host, port, ssl } = workerData as Connection;
const socket = new Socket();
const client = new Client({
  host,
  port,
  database,
  user: login.username,
  // An empty one would be replaced by one of the environment.
  password: () => login.password,
  ssl,
  stream: () => socket,
  application_name: 'Torvan',
  // All cells are texts, whatever the server calls them.
  types: { getTypeParser: () => String },
});
// A connection that breaks while nothing is asked is noticed by the next query.
client.on('error', () => {});
setInterval(() => {
  if (socket.bytesRead > MAX_BYTES) process.exit();
}, COUNTED_EVERY_MS).unref();

async function answer(work: () => Promise<Answer>): Promise<void> {
  const message = await work().catch(({ code, message }): Answer => ({ failure: { code, message } }));
  parentPort?.postMessage(message);
}

parentPort?.on('message', async (request: Request) => {
  if (request === 'end') {
    await client.end();
    process.exit();
  }
  if (request === 'connect') {
    return answer(async () => {
      await client.connect();
      return { rows: [] };
    });
  }
  const { sql, values } = request;
  // So the server takes no second statement behind the first, with or without values.
  const query = { text: sql, values: [...values], queryMode: 'extended' };
  await answer(async () => ({ rows: (await client.query(query)).rows }));
});
parentPort?.postMessage({ rows: [] } satisfies Answer);
