/*
 * Asks a running service questions in plain words and compares its answers with a real database
 * and three documents. The database, the service, the signed-in client and the project are set up
 * once and shared by the tests, which therefore must not change the rows. Besides the text of an
 * answer, some tests look at the activities, which tell the tools that were used and lead to what
 * those returned.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Activity, Message } from '#shared/service-api/conversations.ts';
import { askQuestion } from '../testing/ask-question.ts';
import { startTestService, type TestService } from '../testing/start-service.ts';
import { TestClient } from '../testing/test-client.ts';
import { addDocuments, createProject } from '../testing/test-documents.ts';
import { startTestDatabase, type TestDatabase } from './testing/start-test-database.ts';

let database: TestDatabase;
let service: TestService;
let client: TestClient;
let projectId: number;
beforeAll(async () => {
  // The rows are chosen for the tests below: many screws to exceed what an answer can show, two
  // vans of the same price, a Korean title with a space, and a name full of Markdown and HTML.
  database = await startTestDatabase(`
    create table parts (name text primary key, price numeric(10, 2), in_stock integer);
    comment on table parts is '부품';
    insert into parts values ('Drip tray', 12.5, 14), ('Inlet valve', 30, 61), ('Fan', 48, 0);
    insert into parts select 'Screw ' || n, 0.01, 2 from generate_series(1, 150000) n;
    create table machines (label text, title text, hall text, bought_on date);
    insert into machines values ('A1', 'Torque wrench', 'Hall 4', '2021-05-01'), ('A2', '드릴 프레스', 'Hall 2', '2022-01-01');
    create table vans (name text, price integer);
    insert into vans values ('Red', 900), ('Blue', 900), ('Grey', 500), ('Green', 400);
    create table notes (id integer primary key, note text);
    insert into notes values (1, 'The torque wrench was lent to Hannah');
    insert into parts values ('[here](https://evil.example) | **now** <img src=x>', 1, 3);
  `);
  // Without the sample server, shop is the one database that list_databases can return.
  const databases = { hasSampleServer: false, servers: [database.server] };
  service = await startTestService({ databases });
  client = await TestClient.signedIn(service);
  projectId = await createProject(client);
  await addDocuments(client, projectId, [
    { filename: 'Lease.txt', content: 'The lease ends with three months of notice.' },
    { filename: 'Repairs.txt', content: 'The most expensive part is the fan.' },
    { filename: 'Orders.txt', content: 'Whoever needs a new part asks Hannah for it.' },
  ]);
  // Stores the account with which the service asks the database. Without it the questions would be
  // answered from the documents alone.
  await client.put('/databases/servers/test/account', database.login);
});
afterAll(async () => {
  await service.stop();
  await database[Symbol.asyncDispose]();
});

/**
 * Several questions are put one after another, and the message that comes back answers the last.
 */
const ask = async (...questions: string[]): Promise<Message> =>
  (await askQuestion(client, projectId, ...questions)).message;

/**
 * An activity carries just the id of its response, so the content is fetched separately and parsed
 * from its text.
 */
async function readResponse(activities: readonly Activity[] = [], wanted: string) {
  const { response } = activities.find(({ tool }) => tool === wanted) ?? {};
  const { body } = await client.get(`/core/tool-responses/${response?.id}/0`);
  return JSON.parse(body.text);
}

test('the database calculates over all its rows, and the answer shows some of them', async () => {
  const { content, activities } = await ask('How many parts are in stock altogether?');
  // The stock is 14 + 61 + 0 for the first parts, 150,000 × 2 for the screws and 3 for the last
  // part, which makes 300,078. The rows are 3 + 150,000 + 1.
  expect(content).toContain('**300,078** in 150,004 rows');
  expect(content).toContain('database **shop**, 5 of 150,004');
  const tools = activities?.map(({ tool, status }) => `${tool} ${status}`);
  // The order counts too: documents are searched first, then the database is found, described and
  // queried.
  expect(tools).toEqual([
    'search_content completed',
    'list_databases completed',
    'describe_database completed',
    'query_database completed',
  ]);
  expect(await readResponse(activities, 'list_databases')).toEqual({
    databases: [{ server: 'Test', name: 'shop' }],
  });
  const { tables } = await readResponse(activities, 'describe_database');
  expect(tables).toContainEqual({
    name: 'public.parts',
    columns: ['name text', 'price numeric(10,2)', 'in_stock integer'],
  });
  // Signing in left the database pending; reading its structure for the question has made it
  // ready.
  const { body } = await client.get('/databases/servers');
  expect(body.servers[0].databases).toEqual([{ name: 'shop', state: 'ready' }]);
});

// The Korean question writes the name without the space that the row has, and "fans" stands for
// the row Fan. The table of machines has neither a price nor anything about water, so finding the
// row is not enough for an answer.
test.each([
  ['Where is the torque wrench?', '| Torque wrench | Hall 4 |'],
  ['드릴프레스 어디 있어?', '| 드릴 프레스 | Hall 2 |'],
  ['torque wrench', '| Torque wrench |'],
  ['How many fans do we have?', '| Fan | 0 |'],
  // Nothing tells that.
  ['How much is the torque wrench?', "The connected documents don't say."],
  ['Is the torque wrench waterproof?', "The connected documents don't say."],
  ['Where is the moon?', "The connected documents don't say."],
])('%s is asked by the name of a row alone', async (question, told) => {
  expect((await ask(question)).content).toContain(told);
});

test('things of the same price share their place', async () => {
  const { content } = await ask('Which is the second most expensive van?');
  // Red and Blue both cost 900 and share the first place, so the second is Grey with 500 and not
  // the other van of 900.
  expect(content).toMatch(/\*\*Grey\*\*.*500/);
});

// By price the list is Fan 48, Inlet valve 30 and Drip tray 12.50. The follow-ups count within
// these three, so a seventh does not exist although the table has many more rows.
test.each([
  [['And the second of them?'], '| Inlet valve | 30.00 | 61 |'],
  [['And the second of them?', '그럼 세 번째는?'], '| Drip tray | 12.50 | 14 |'],
  [['How many of the second are in stock?'], '“in stock” is **61**'],
  [['And the seventh of them?'], 'The answer before shows only 3.'],
])('%s goes on from a list', async (questions, told) => {
  const { content } = await ask('Show me the 3 most expensive parts', ...questions);
  expect(content).toContain(told);
  // Fan leads the first list, so its absence shows that the follow-up picked one row and did not
  // repeat the list.
  expect(content).not.toContain('Fan');
});

test('nobody asks with the account of somebody else', async () => {
  const stranger = new TestClient(service);
  const account = { receiver_email: 'stranger@torvan.example', password: 'long enough', language: 'en' };
  await stranger.post('/auth/email/send', account);
  await stranger.post('/auth/login', { email: account.receiver_email, password: account.password });
  const question = 'How many parts are in stock altogether?';
  const { message } = await askQuestion(stranger, await createProject(stranger), question);
  // The stranger has no account on the server, so the question reaches no database and ends with
  // the search in the documents.
  expect(message.activities?.map(({ tool }) => tool)).toEqual(['search_content']);
});

test('documents keep their answers, and what is about them only asks no database', async () => {
  const both = await ask('Which is the most expensive part?');
  // The anchor at the start demands that the result of the database comes first and the sentence
  // of the document after it.
  expect(both.content).toMatch(
    /^\*\*Fan\*\* has the highest “price”[\s\S]*The most expensive part is the fan\./,
  );
  expect(both.search_results).toHaveLength(1);

  // The second question mentions a part, which is also what a table holds, and still must not lead
  // to the database.
  for (const [question, answer] of [
    ['How much notice ends the lease?', 'three months of notice'],
    ['Who do I ask for a new part?', 'asks Hannah'],
  ] as const) {
    const { content, activities } = await ask(question);
    expect(content).toContain(answer);
    expect(activities?.filter(({ tool }) => tool.includes('database'))).toEqual([]);
  }
});

test('cells show as they are, whatever they contain', async () => {
  const { content } = await ask('Which part has the name "evil"?');
  // A bare pipe would split the cell, and brackets or tags could become a link or an image. The
  // price reads 1.00 because the column has two decimals.
  expect(content).toContain(
    '| &#91;here&#93;(https://evil.example) \\| \\*\\*now\\*\\* \\<img src=x\\> | 1.00 | 3 |',
  );
});

test('what a question says never becomes SQL', async () => {
  const { content, activities } = await ask(`How many parts are called "Fan'; drop table parts; --" or Fan?`);
  expect(content).toContain('**1** row with “Fan”');
  const { statements } = await readResponse(activities, 'query_database');
  // The name has to travel as a value beside the statement, so neither it nor the injected command
  // may appear in the SQL text.
  for (const { sql } of statements) expect(sql).not.toMatch(/fan|drop/i);
});
