/*
 * Starts a real PostgreSQL server for tests and removes it afterwards. Its data, password file and
 * socket lie in one temporary folder, so several servers can run side by side with the same port
 * number. The start creates the data folder, launches the server and then tries a query until one
 * succeeds; only then does the caller get the server. Disposing of it stops the process before the
 * folder goes.
 */
import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { chownSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { Client } from 'pg';
import { OfferedServer } from '../../settings/database-settings.ts';

export interface PostgresServer extends AsyncDisposable {
  server: OfferedServer;
  /** Runs SQL as the superuser. */
  run(sql: string, database?: string): Promise<void>;
}

/** The user and group "nobody": PostgreSQL refuses to run as root. */
const NOBODY = 65_534;
const OWNER = { user: 'owner', password: 'owns everything' };

/** Starts a PostgreSQL server with the programs of the folder, reached by a socket in a temporary one. */
export async function startPostgres(programs: string): Promise<PostgresServer> {
  const folder = mkdtempSync(join(tmpdir(), 'torvan-postgres-'));
  // Stays empty for ordinary users, so the programs then run as the current one.
  const asWhom = process.getuid?.() === 0 ? { uid: NOBODY, gid: NOBODY } : {};
  const passwordFile = join(folder, 'password');
  writeFileSync(passwordFile, OWNER.password);
  // The temporary folder is open to its owner only, so root has to hand it over before the
  // programs run as somebody else.
  if (asWhom.uid) for (const path of [folder, passwordFile]) chownSync(path, NOBODY, NOBODY);
  const data = join(folder, 'data');
  const options = [
    '-U',
    OWNER.user,
    '--pwfile',
    passwordFile,
    '-A',
    'scram-sha-256',
    '-E',
    'UTF8',
    '--no-sync',
  ];
  execFileSync(join(programs, 'initdb'), ['-D', data, '--locale=C', ...options], { ...asWhom, cwd: folder });
  // Becomes "-c fsync=off -c listen_addresses=": no waiting for the disk, and no TCP port.
  const settings = ['fsync=off', 'listen_addresses='].flatMap((setting) => ['-c', setting]);
  const server = spawn(join(programs, 'postgres'), ['-D', data, '-k', folder, ...settings], {
    ...asWhom,
    cwd: folder,
    stdio: 'ignore',
  });
  // Connects anew for each call, and closes the connection even if the SQL fails. A host that is a
  // path makes the client use the socket in that folder.
  const run = async (sql: string, database = 'postgres') => {
    const client = new Client({ ...OWNER, host: folder, port: 5432, database });
    await client.connect();
    await client.query(sql).finally(() => client.end());
  };
  // A failed attempt counts as "not ready yet", whatever the reason.
  while (
    await run('select 1').then(
      () => false,
      () => true,
    )
  ) {
    // Without this check the loop would go on forever after the server has quit.
    if (server.exitCode !== null) throw new Error('PostgreSQL did not start');
    await pause(50);
  }
  return {
    server: OfferedServer.parse({ id: 'company', name: 'Company', host: folder }),
    run,
    async [Symbol.asyncDispose]() {
      // Ends at once, whoever is connected.
      server.kill('SIGINT');
      // The event comes only once, so waiting for it after the exit would never end.
      if (server.exitCode === null) await once(server, 'exit');
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
