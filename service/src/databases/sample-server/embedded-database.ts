import { PGlite } from '@electric-sql/pglite';

/** A PostgreSQL database within this process, which has a single session for all. */
export interface EmbeddedDatabase {
  /** Resolves when nobody else uses it, with what lets the next one in. */
  take(): Promise<() => void>;
  answer(messages: Uint8Array): Promise<Uint8Array>;
  rollBack(): Promise<unknown>;
  close(): Promise<void>;
}

export interface DatabaseContent {
  /** SQL that makes its tables. */
  content: string;
  /** Whoever asks it later: may read all tables that the content doesn't keep from them. */
  username: string;
  /** The names of all databases of the server: each is one of its own in here, and knows the others by name only. */
  databases: readonly string[];
}

export async function makeDatabase({
  content,
  username,
  databases,
}: DatabaseContent): Promise<EmbeddedDatabase> {
  const database = await PGlite.create({ postgresqlconf: ['shared_buffers = 16MB'] });
  for (const name of databases) await database.exec(`create database ${name}`);
  await database.exec(`
    create role ${username} login;
    revoke connect on database postgres from public;
    alter default privileges grant select on tables to ${username};
    ${content};
    analyze;
    set session authorization ${username};
  `);
  let last = Promise.resolve();
  return {
    async take() {
      const before = last;
      const { promise, resolve } = Promise.withResolvers<void>();
      last = promise;
      await before;
      return resolve;
    },
    answer: (messages) => database.execProtocolRaw(messages),
    rollBack: () => database.exec('rollback'),
    close: () => database.close(),
  };
}
