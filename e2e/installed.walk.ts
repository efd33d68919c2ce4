import { expect, test } from './fixtures.ts';
import { signIn } from './steps/sign-in.ts';

test.use({ built: true });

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
