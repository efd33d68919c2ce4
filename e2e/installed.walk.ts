import { runsOnElectron } from '#scripts/running/application.ts';
import { expect, test } from './fixtures.ts';
import { signIn } from './steps/sign-in.ts';
import { unpackedApplication } from './steps/unpacked-application.ts';

test.skip(runsOnElectron(), 'Electron runs what is built here, and not another one');
test.use({
  program: [
    // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the names that a fixture needs from here.
    async ({}, use) => {
      await using application = await unpackedApplication();
      await use(application.program);
    },
    // Packing is much work, and no part of the walk.
    { scope: 'test', timeout: 900_000 },
  ],
});

test('what people install opens for its user and finds a file by its name', async ({
  application,
  service,
}) => {
  await application.start();
  const workspace = await signIn(application, service.account);
  await expect(workspace.getByText(service.account.email)).toBeVisible();
  // The search field, which leads there, has no page yet.
  const found = await workspace.evaluate(() =>
    window.torvan.similaritySearch.searchFileNames(['contract.pdf', '회의록.docx', 'budget.xlsx'], '회의록'),
  );
  expect(found).toMatchObject({ ok: true, data: [{ text: '회의록.docx' }] });
  await application.quit();
});
