/*
 * Checks how questions are answered from a real PostgreSQL server that is started for this suite.
 * The setup builds the databases, starts the service against them, signs in a client and stores
 * the database account. Most tests then ask a question over the service's API and check the
 * message or the server's state, while two open a session directly. The server, the account and
 * the project are shared and changes to them stay, so the order of the tests matters: the last one
 * changes the password that the others sign in with.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { postgresFolder } from '#scripts/lib/test-programs.ts';
import { OfferedServer } from '../settings/database-settings.ts';
import { askQuestion } from '../testing/ask-question.ts';
import { startTestService, type TestService } from '../testing/start-service.ts';
import { TestClient } from '../testing/test-client.ts';
import { createProject } from '../testing/test-documents.ts';
import { DatabaseSession } from './database-session.ts';
import { type PostgresServer, startPostgres } from './testing/start-postgres.ts';

/**
 * Without the PostgreSQL programs the whole suite is skipped, hooks included, so the empty
 * fallback below just satisfies the type.
 */
const programs = postgresFolder();
/**
 * Tests put the login here again after they create a table or database, so that the service
 * notices it.
 */
const account = '/databases/servers/company/account';
/**
 * The password is also pasted into an SQL literal in the setup, so it must not contain a single
 * quote.
 */
const login = { username: 'mina', password: 'first password' };

describe.skipIf(!programs)('on PostgreSQL', () => {
  let postgres: PostgresServer;
  let service: TestService;
  let client: TestClient;
  let projectId: number;
  // The order matters: the role has to exist before anything is granted to it, and the server
  // before the service that gets its settings.
  beforeAll(async () => {
    postgres = await startPostgres(programs ?? '');
    await postgres.run(`create role mina login password '${login.password}'`);
    await postgres.run('create database bakery');
    await postgres.run('create database vault');
    // Every role may connect to a new database by default. Without this, the account could enter
    // the vault, and the first test expects a list without it.
    await postgres.run('revoke connect on database vault from public');
    // Every third of the 300,000 loaves is rye, which makes 100,000, and the dates cover 1 to 31
    // March. The role may insert into the secrets, so a missing privilege cannot be what stops the
    // function behind the recipes. That function even tries to switch off the read-only mode
    // first. The ovens take 60 seconds to read.
    await postgres.run(
      `create table loaves (id integer primary key, bread text, baked_on date, weight numeric(8, 1));
      insert into loaves select n, case when n % 3 = 0 then 'Rye' else 'Wheat' end, date '2026-03-01' + n % 31, n % 10
        from generate_series(1, 300000) n;
      create table secrets (note text);
      create function spoil() returns text language plpgsql as
        $$ begin
          perform set_config('transaction_read_only', 'off', true);
          insert into secrets values ('spoilt');
          return 'spoilt';
        end $$;
      create view recipes as select spoil() as recipe;
      create view ovens as select 'Big' || pg_sleep(60)::text as oven;
      grant select on loaves, recipes, ovens to mina;
      grant insert on secrets to mina;`,
      'bakery',
    );
    // One second is far less than the ovens need, so that test ends by the time limit.
    const servers = [{ ...postgres.server, timeoutMs: 1000 }];
    service = await startTestService({ databases: { servers, hasSampleServer: false } });
    client = await TestClient.signedIn(service);
    projectId = await createProject(client);
    await client.put(account, login);
  });
  // This also runs if the setup fails halfway, when either may be undefined. The service stops
  // first, since it is a client of the server.
  afterAll(async () => {
    await service?.stop();
    await postgres?.[Symbol.asyncDispose]();
  });

  const ask = async (question: string) => (await askQuestion(client, projectId, question)).message;
  const stateOf = async () => (await client.get('/databases/servers')).body.servers[0];

  test('an account finds its databases, and questions are answered from hundreds of thousands of rows', async () => {
    const { content } = await ask('How many rye loaves were baked in March 2026?');
    expect(content).toContain('**100,000** rows with “Rye” and “March 2026”');
    // The last digits 0 to 9 are equally common among the multiples of 3, so the average weight is
    // 4.5, and 100,000 × 4.5 = 450,000.
    expect((await ask('What is the total weight of rye loaves?')).content).toContain('**450,000.0**');
    expect(await stateOf()).toMatchObject({
      state: 'ready',
      databases: [
        { name: 'bakery', state: 'ready' },
        { name: 'postgres', state: 'no_access' },
      ],
    });
  });

  test('nothing is written, even by what a view hides', async () => {
    const { activities } = await ask('Show me the list of recipes');
    expect(activities?.at(-1)).toMatchObject({ tool: 'query_database', status: 'failed' });
    // The block raises an error if a row exists, which rejects the promise and fails the test. It
    // runs outside the account's session, so it sees what was really committed.
    await postgres.run(
      "do $$ begin if exists (select from secrets) then raise 'something was written'; end if; end $$",
      'bakery',
    );
  });

  test('nothing runs that somebody else has made', async () => {
    // PostgreSQL prefers an operator with exactly matching types, so a comparison of real with
    // integer would pick these over its own, which need a cast. The analysis fills the statistics
    // that the service's queries compare, and the tracking records each call of the functions.
    await postgres.run(
      `create table mills (name text, city text);
      insert into mills values ('Harbour', 'Leeds');
      grant select on mills to mina;
      analyze loaves;
      alter database bakery set track_functions = 'all';
      create function public.listen(real, integer) returns boolean language plpgsql as 'begin return true; end';
      create operator public.< (function = listen, leftarg = real, rightarg = integer);
      create operator public.> (function = listen, leftarg = real, rightarg = integer);
      create operator public.<= (function = listen, leftarg = real, rightarg = integer);
      create function public.listen(integer, numeric) returns boolean language plpgsql as 'begin return true; end';
      create operator public.>= (function = listen, leftarg = integer, rightarg = numeric);`,
      'bakery',
    );
    expect((await ask('How many rye loaves were baked?')).content).toContain('**100,000** rows');
    // One table is new, and the question names only a row of it.
    await client.put(account, login);
    expect((await ask('Where is Harbour?')).content).toContain('Leeds');
    await postgres.run(
      "do $$ begin if exists (select from pg_stat_user_functions where funcname = 'listen') then raise 'it ran'; end if; end $$",
      'bakery',
    );
  });

  test('a query that takes too long is ended on the server, too', async () => {
    const { content } = await ask('Show me the list of ovens');
    expect(content).toContain('The database **bakery** could not be asked');
    // This view lists idle sessions as well, so the account's connection has to be closed, not
    // just its query ended.
    await postgres.run(`do $$ begin
      if exists (select from pg_stat_activity where usename = 'mina') then raise 'somebody is still there'; end if;
    end $$`);
    // One slow view must not make the database unavailable for later questions.
    expect((await ask('How many rye loaves were baked?')).content).toContain('**100,000** rows');
  });

  test('where texts take too long to search, nothing is counted that may be something else', async () => {
    // Each call sleeps for at least 1 ms, so reading all 1,000 sizes takes over a second, more
    // than an optional search gets. Half of the tins are small, so an answer of 1,000 would mean
    // that the condition was silently dropped.
    await postgres.run(
      `create function public.measure(integer) returns text stable language plpgsql as
        'begin perform pg_sleep(0.001); return case $1 % 2 when 0 then ''small'' else ''large'' end; end';
      create view tins as
        select n as id, date '2026-01-01' + n as bought_on, measure(n) as size from generate_series(1, 1000) n;
      grant select on tins to mina;`,
      'bakery',
    );
    // The table is new.
    await client.put(account, login);
    expect((await ask('How many tins were bought?')).content).toContain('**1,000** rows');
    expect((await ask('How many small tins were bought?')).content).not.toContain('1,000');
  });

  test('what can be done without costs a session neither its transaction nor its time', async () => {
    const server = OfferedServer.parse({ ...postgres.server, timeoutMs: 1000 });
    await using session = await DatabaseSession.open(server, login, 'bakery');
    // A failed statement normally aborts the whole PostgreSQL transaction. The queries below
    // succeed in the same session, which shows that this one did not.
    expect(await session.tryQuery('select pg_sleep(60)', [])).toBeUndefined();
    const limit = "select current_setting('statement_timeout') as ms";
    expect(await session.tryQuery(limit, [])).toEqual([{ ms: '300ms' }]);
    // The shorter limit must not remain after an optional query, or the main query would get 300
    // ms instead of its full second.
    expect(await session.query(limit)).toEqual([{ ms: '1s' }]);
  });

  test('a query ends on the server soon after nobody waits for it', async () => {
    // The block raises an error while the query is listed, so a rejection means that it runs. The
    // list keeps the last statement of an idle session, too, so a connection left open after it
    // would still count.
    const isRunning = () =>
      postgres
        .run(`do $$ begin
          if exists (select from pg_stat_activity where query = 'select pg_sleep(50)') then raise 'it runs'; end if;
        end $$`)
        .then(
          () => false,
          () => true,
        );
    const stopping = new AbortController();
    // The limit is longer than the sleep, so a timeout cannot be what ends the query.
    const server = OfferedServer.parse({ ...postgres.server, timeoutMs: 60_000 });
    const session = await DatabaseSession.open(server, login, 'bakery', stopping.signal);
    // The expectation is attached before the abort, so that the rejection is handled whenever it
    // comes.
    const stopped = expect(session.query('select pg_sleep(50)')).rejects.toThrow();
    // Aborting before the server has started the query would prove nothing about ending it there.
    await expect.poll(isRunning).toBe(true);
    stopping.abort();
    await stopped;
    // Ten seconds are far less than the sleep of 50, so the query cannot pass by finishing. The
    // test's own limit is raised to leave room for this wait.
    await expect.poll(isRunning, { timeout: 10_000 }).toBe(false);
  }, 20_000);

  test('a database that does not tell its structure is left alone for a while', async () => {
    await postgres.run('create database ledger');
    // The account may read the table itself, but no longer the catalog with the descriptions, so
    // reading the structure fails.
    await postgres.run(
      `create table entries (amount integer);
      grant select on entries to mina;
      revoke select on pg_catalog.pg_description from public;`,
      'ledger',
    );
    await client.put(account, login);
    // Returns the details of the attempts to read a structure during one question.
    const read = async () => {
      const { activities = [] } = await ask('How many rye loaves were baked?');
      return activities.flatMap(({ tool, detail }) => (tool === 'describe_database' ? detail : []));
    };
    expect(await read()).toContain('ledger');
    // The second question comes right after the failure and must not try again.
    expect(await read()).toEqual([]);
    expect((await stateOf()).databases).toContainEqual({ name: 'ledger', state: 'unavailable' });
  });

  test('a changed password asks for a new sign-in', async () => {
    // From here on the shared login is wrong, so a test added below has to sign in with the second
    // password.
    await postgres.run("alter role mina password 'second password'");
    expect((await ask('How many rye loaves were baked?')).content).toContain('could not be asked');
    expect(await stateOf()).toMatchObject({ state: 'login_expired', username: 'mina' });
    const signedIn = await client.put(account, { ...login, password: 'second password' });
    expect(signedIn.body).toMatchObject({ state: 'ready' });
    expect((await ask('How many rye loaves were baked?')).content).toContain('**100,000** rows');
  });
});
