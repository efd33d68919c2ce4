import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import PDFDocument from 'pdfkit';
import { expect, test } from './fixtures.ts';
import { signIn } from './steps/sign-in.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');

test('a document that the service could not read is read when its user tries again', async ({
  application,
  service,
  folder,
}) => {
  const content = Buffer.from([0xff, 0xfe, 0xfd]);
  await writeFile(join(folder, 'pump.txt'), content);
  await application.start();
  const page = await signIn(application, service.account);
  await application.shell.answerNextDialog({ paths: [folder] });
  await page.getByRole('button', { name: t('content:mainContent.selectFolderFromComputer') }).click();
  await expect(page.getByText('Failed 1')).toBeVisible();
  await page.getByRole('treeitem', { name: 'pump.txt' }).click();

  // What was wrong at the service is put right.
  const stored = join(service.folder, 'documents');
  for (const id of await readdir(stored)) {
    const file = join(stored, id, 'original');
    if (content.equals(await readFile(file))) await writeFile(file, 'The pump leaks.');
  }
  await page
    .getByRole('alert')
    .getByRole('button', { name: t('common:retry') })
    .click();
  await expect(page.getByText('Done 1')).toBeVisible();
  await expect(page.getByRole('alert')).toBeHidden();
});

test('a locked document says so, and one that took its window down waits for its user in the next', async ({
  application,
  service,
  folder,
}) => {
  await writeFile(join(folder, 'table.csv'), 'Pump,30');
  const locked = new PDFDocument({ userPassword: 'secret' });
  locked.text('Rent').end();
  await writeFile(join(folder, 'locked.pdf'), await buffer(locked));
  await application.start();
  const page = await signIn(application, service.account);
  await application.shell.answerNextDialog({ paths: [folder] });
  await page.getByRole('button', { name: t('content:mainContent.selectFolderFromComputer') }).click();
  await expect(page.getByText('Done 1')).toBeVisible();
  const lockedEntry = page.getByRole('treeitem', { name: 'locked.pdf' });
  await expect(lockedEntry).toHaveAccessibleDescription(t('fileStatus:PasswordProtected'));
  await lockedEntry.click();
  await expect(page.getByRole('alert')).toContainText(t('viewers:passwordProtectedHelp'));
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
