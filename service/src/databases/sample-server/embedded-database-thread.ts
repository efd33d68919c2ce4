/*
 * Runs PostgreSQL inside a worker thread, fills it from workerData and replies to a request with
 * one message, which is undefined after a rollback. The "ready" message has to come first, since
 * makeDatabase takes the first message as the sign that setup is done.
 */
import { parentPort, workerData } from 'node:worker_threads';
import { PGlite } from '@electric-sql/pglite';
import type { DatabaseContent, Request } from './embedded-database.ts';

const { content, username, databases } = workerData as DatabaseContent;

const database = await PGlite.create({ postgresqlconf: ['shared_buffers = 16MB'] });
for (const name of databases) await database.exec(`create database ${name}`);
// The default privileges must precede the content, as they only affect tables made afterwards, and
// the content can then revoke them. Switching to the account comes last, because it ends the
// rights that the setup needs.
await database.exec(`
  create role ${username} login;
  revoke connect on database postgres from public;
  alter default privileges grant select on tables to ${username};
  ${content};
  analyze;
  set session authorization ${username};
`);
parentPort?.on('message', async (request: Request) => {
  if (request === 'roll back') await database.exec('rollback');
  // What it answers lies in memory of its own.
  const answer = request === 'roll back' ? undefined : (await database.execProtocolRaw(request)).slice();
  parentPort?.postMessage(answer);
});
parentPort?.postMessage('ready');
