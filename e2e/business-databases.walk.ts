import { startTestDatabase, type TestDatabase } from '#service/databases/testing/start-test-database.ts';
import { TestClient } from '#service/testing/test-client.ts';
import { test as base, expect } from './fixtures.ts';
import { ask } from './steps/ask.ts';
import { openProject } from './steps/open-project.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');

const test = base.extend<object, { database: TestDatabase }>({
  database: [
    // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the names that a fixture needs from here.
    async ({}, use) => {
      await using database = await startTestDatabase(`
        create table loaves (bread text, baked integer);
        insert into loaves values ('Rye', 40), ('Wheat', 120), ('Spelt | <b>new</b>', 7);
      `);
      await use(database);
    },
    { scope: 'worker' },
  ],
  serviceSettings: [
    async ({ database }, use) => use({ databases: { servers: [database.server] } }),
    { scope: 'worker' },
  ],
});

test('a question about a table is answered by the database, with its rows, and goes on from there', async ({
  application,
  service,
  folder,
  database,
}) => {
  const client = await TestClient.signedIn(service);
  await client.put('/databases/servers/test/account', database.login);
  const page = await openProject(
    { application, service, folder },
    { 'Opening hours.txt': 'We open at six.' },
  );

  await ask(page, 'How many loaves were baked altogether?');
  const answer = page.locator('article').last();
  await expect(answer.getByText('167')).toBeVisible();
  await expect(answer.getByRole('row')).toHaveText([
    /bread\s*baked/,
    /Rye\s*40/,
    /Spelt \| <b>new<\/b>\s*7/,
    /Wheat\s*120/,
  ]);

  await answer.getByRole('button', { name: /^Worked/ }).click();
  const call = answer.getByRole('listitem').filter({ hasText: t('chat:activity.tools.queryDatabase') });
  await call.hover();
  await call.getByRole('button', { name: t('chat:activity.response.open') }).click();
  await expect(call.getByText('public.loaves')).toBeVisible();

  await ask(page, 'And of rye?');
  await expect(page.locator('article').last().getByRole('row')).toHaveText([/bread/, /Rye\s*40/]);
});
