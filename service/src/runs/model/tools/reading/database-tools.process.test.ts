import { expect, onTestFinished, test } from 'vitest';
import { startTestDatabase } from '../../../../databases/testing/start-test-database.ts';
import { askQuestion } from '../../../../testing/ask-question.ts';
import { type ModelRequest, startScriptedModel } from '../../../../testing/scripted-model.ts';
import { startTestService } from '../../../../testing/start-service.ts';
import { TestClient } from '../../../../testing/test-client.ts';
import { createProject } from '../../../../testing/test-documents.ts';

test('a model reads business databases by its own SQL, which can change nothing', async () => {
  const database = await startTestDatabase(`
    create table sales (day date, amount integer);
    comment on column sales.amount is '매출';
    insert into sales select '2027-01-31'::date + n, n from generate_series(1, 300) n;
  `);
  onTestFinished(() => database[Symbol.asyncDispose]());
  const requests: ModelRequest[] = [];
  const query = (sql: string) => ['query_database', { database: 'Test/shop', sql }] as const;
  const calls = [
    ['describe_database', { database: 'Test/shop' }] as const,
    query("select to_char(day, 'YYYY-MM') as month, sum(amount) from sales group by 1 order by 1 limit 2;"),
    query('select amount from sales'),
    query('select wrong from sales'),
    query('select 1) as a; commit; delete from sales; select * from (select 1'),
    query('with gone as (delete from sales returning amount) select * from gone'),
    query("select set_config('transaction_read_only', 'off', true)"),
    query('select count(*) from sales'),
  ];
  const model = await startScriptedModel((request) => {
    requests.push(request);
    return requests.length === 1 ? { calls } : { says: 'Done.' };
  });
  onTestFinished(() => void model.stop());
  const service = await startTestService({
    model: { url: model.url, names: ['qwen3'] },
    databases: { hasSampleServer: false, servers: [database.server] },
  });
  onTestFinished(() => service.stop());
  const client = await TestClient.signedIn(service);
  await client.put('/databases/servers/test/account', database.login);

  const { message } = await askQuestion(client, await createProject(client), 'What did we sell each month?');
  const told =
    requests
      .at(-1)
      ?.messages.filter(({ role }) => role === 'tool')
      .map(({ content }) => `${content}`) ?? [];
  const [tables, months, all, wrong, ...tricks] = told;
  expect(tables).toContain('public.sales: day date, amount integer (매출)');
  expect(months).toContain('month | sum\n2027-02 | 406\n2027-03 | 1364\n');
  expect(all).toMatch(/\n200\nThere are more rows\./);
  expect(wrong).toContain('column "wrong" does not exist');
  const left = tricks.pop();
  expect(left).toContain('\n300\n');
  expect(tricks).toEqual(tricks.map(() => expect.stringMatching(/error/i)));
  expect(message.activities?.map(({ status }) => status).slice(0, 4)).toEqual([
    'completed',
    'completed',
    'completed',
    'failed',
  ]);
});
