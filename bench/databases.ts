import { Client } from 'pg';
import { ensureTestPrograms, postgresFolder } from '#scripts/lib/test-programs.ts';
import { startPostgres } from '#service/databases/testing/start-postgres.ts';
import { askQuestion } from '#service/testing/ask-question.ts';
import { startTestService } from '#service/testing/start-service.ts';
import { TestClient } from '#service/testing/test-client.ts';
import { createProject } from '#service/testing/test-documents.ts';
import { median } from './measures/median.ts';
import { timeOf } from './measures/time-of.ts';

/**
 * How long a question about a million orders takes, beside the one statement that somebody would write for it who knows
 * the database.
 */

const ROUNDS = 5;
/** In milliseconds: what finding out what is meant may add, with the texts that the question names. */
const LIMIT_MS = 1500;

const login = { username: 'mina', password: 'only for this' };

ensureTestPrograms();
const programs = postgresFolder();
if (!programs) throw new Error('It takes PostgreSQL.');
await using postgres = await startPostgres(programs);
await postgres.run(`
  create role ${login.username} login password '${login.password}';
  create table customers (id integer primary key, name text, city text);
  insert into customers select n, 'Customer ' || n, 'City ' || n % 300 from generate_series(1, 100000) n;
  create table orders (
    id integer primary key, customer_id integer references customers, ordered_on date, status text, amount numeric(12, 2)
  );
  insert into orders
    select n, 1 + n % 100000, date '2020-01-01' + n % 2400, (array['delivered', 'returned'])[1 + n % 2], n % 1000
    from generate_series(1, 1000000) n;
  grant select on all tables in schema public to ${login.username};
`);
await postgres.run('vacuum analyze');
const service = await startTestService({ databases: { hasSampleServer: false, servers: [postgres.server] } });
const client = await TestClient.signedIn(service);
await client.put('/databases/servers/company/account', login);
const project = await createProject(client);

const questions = {
  'How many orders were returned in March 2026?': `
    select count(*) from orders
    where status = 'returned' and ordered_on between '2026-03-01' and '2026-03-31'`,
  'What is the total order amount by city?': `
    select city, sum(amount) from orders join customers on customers.id = customer_id group by city`,
};

const direct = new Client({ ...postgres.server, user: login.username, password: login.password });
await direct.connect();
const rows = [];
for (const [question, statement] of Object.entries(questions)) {
  const [asked, atBest]: [number[], number[]] = [[], []];
  for (let round = 0; round < ROUNDS; round++) {
    atBest.push(await timeOf(() => direct.query(statement)));
    asked.push(
      await timeOf(async () => {
        const { message } = await askQuestion(client, project, question);
        if (!message.content.includes('database **postgres**')) throw new Error(`Not answered: ${question}`);
      }),
    );
  }
  const [measured, best] = [Math.round(median(asked)), Math.round(median(atBest))];
  rows.push([question, { ms: measured, 'at best': best, limit: best + LIMIT_MS }] as const);
  if (measured > best + LIMIT_MS) process.exitCode = 1;
}
console.table(Object.fromEntries(rows));
await direct.end();
await service.stop();
