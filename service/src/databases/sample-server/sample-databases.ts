/*
 * Runs small PostgreSQL databases inside the process with PGlite, each filled from an SQL script
 * under its name. A name leads to one shared promise of a database, so that whoever asks for it
 * later gets the same one. Since a database has a single session, its users take turns: they wait
 * for take, send their messages through answer, and call the function that take gave them when
 * they are done. Nothing but this convention keeps two users apart.
 */
import { PGlite } from '@electric-sql/pglite';
import { SAMPLE_LOGIN } from './sample-login.ts';

/**
 * The names go unquoted into "create database", so they have to be plain lower-case identifiers.
 * The orders are computed: n = 1 gives order 5001 of customer 2 on 2026-01-02 over 89000 * 2 =
 * 178000.
 */
const databases: Record<string, string> = {
  sales: `
    create table customers (id integer primary key, name text not null, region text not null);
    insert into customers values (1, 'Harbour Café', 'Busan'), (2, '한빛유치원', 'Seoul');
    create table orders (
      id integer primary key,
      customer_id integer not null references customers,
      ordered_on date not null,
      amount numeric(12, 0) not null
    );
    insert into orders
      select 5000 + n, 1 + n % 2, date '2026-01-01' + n % 180, 89000 * (1 + n % 7) from generate_series(1, 600) n;
  `,
  warehouse: `
    create table stock (part text primary key, name text not null, shelf text not null, quantity integer not null);
    insert into stock values ('F-200', 'Filter set', 'A1', 412), ('T-004', 'Drip tray', 'B2', 14);
  `,
  payroll: `
    create table salaries (employee text primary key, monthly numeric(12, 0) not null);
    revoke all on salaries from ${SAMPLE_LOGIN.username};
  `,
};

/** Where people sign in. */
export const SIGN_IN_DATABASE = 'sales';

export interface OpenedDatabase {
  /** Resolves when nobody else uses it, with what lets the next one in. */
  take(): Promise<() => void>;
  answer(messages: Uint8Array): Promise<Uint8Array>;
  rollBack(): Promise<unknown>;
}

/**
 * Keeps promises instead of finished databases, so that a second connection during the start waits
 * for the same one.
 */
const opened = new Map<string, Promise<OpenedDatabase>>();

/** Made when somebody first connects to it; undefined if there is none of the name. */
export function openSampleDatabase(name: string): Promise<OpenedDatabase> | undefined {
  // Without the check for own properties, a name such as "constructor" would find what every
  // object inherits.
  const content = Object.hasOwn(databases, name) ? databases[name] : undefined;
  if (content === undefined) return undefined;
  const opening = opened.get(name) ?? makeDatabase(content);
  opened.set(name, opening);
  return opening;
}

async function makeDatabase(content: string): Promise<OpenedDatabase> {
  const database = await PGlite.create({ postgresqlconf: ['shared_buffers = 16MB'] });
  const { username } = SAMPLE_LOGIN;
  // Each database is a server of its own inside, which knows the others by name.
  const names = Object.keys(databases).map((name) => `create database ${name};`);
  // One call for each, since PostgreSQL refuses "create database" in a transaction, which several
  // statements sent together would form.
  for (const create of names) await database.exec(create);
  // The order matters: default privileges apply only to tables created after them, so they precede
  // the content, and the content may take them back, as payroll does. The session changes to the
  // account last, because the steps before need the rights of the superuser.
  await database.exec(`
    create role ${username} login;
    revoke connect on database postgres from public;
    alter default privileges grant select on tables to ${username};
    ${content}
    analyze;
    set session authorization ${username};
  `);
  let last = Promise.resolve();
  return {
    async take() {
      // The own promise becomes the last one before anything is awaited, so turns follow the order
      // of the calls: if A, B and C call at once, B waits for A's release and C for B's.
      const before = last;
      const { promise, resolve } = Promise.withResolvers<void>();
      last = promise;
      await before;
      return resolve;
    },
    answer: (messages) => database.execProtocolRaw(messages),
    rollBack: () => database.exec('rollback'),
  };
}
