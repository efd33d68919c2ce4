import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from './fixtures.ts';
import { signIn } from './steps/sign-in.ts';
import { textsIn } from './steps/texts.ts';

const t = textsIn('en');

test('a document that took its window down waits for its user in the next one', async ({
  application,
  service,
  folder,
}) => {
  await writeFile(join(folder, 'table.csv'), 'Pump,30');
  await application.start();
  const page = await signIn(application, service.account);
  await application.shell.answerNextDialog({ paths: [folder] });
  await page.getByRole('button', { name: t('content:mainContent.selectFolderFromComputer') }).click();
  await expect(page.getByText('Done 1')).toBeVisible();
  // It loads for ever.
  await page.route('**/proxy?**', () => {});
  await page.getByRole('treeitem', { name: 'table.csv' }).click();
  await expect(page.getByText(t('viewers:fileLoading'))).toBeVisible();
  const devTools = await page.context().newCDPSession(page);
  await Promise.race([page.waitForEvent('crash'), devTools.send('Page.crash')]);
  await application.quit();

  await application.start(`--open-project=${folder}`);
  const next = await application.window('workspace');
  await next.getByRole('button', { name: t('viewers:openAnyway') }).click();
  await expect(next.getByRole('img', { name: 'Sheet1' })).toBeVisible();
});
