import { join } from 'node:path';
import { expect, test } from './fixtures.ts';
import { answerSurvey } from './steps/answer-survey.ts';
import { ask } from './steps/ask.ts';
import { browserFilesHolding } from './steps/files-holding.ts';
import { makeFolders } from './steps/folders.ts';
import { newUser } from './steps/people.ts';
import { enterCredentials, signIn } from './steps/sign-in.ts';
import { signOut } from './steps/sign-out.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');

test.beforeEach(async ({ application, service, folder }) => {
  const [contracts = ''] = await makeFolders(folder, 'Contracts');
  await application.start(`--open-project=${contracts}`);
  const page = await signIn(application, service.account);
  await expect(page).toHaveTitle('Contracts');
});

test('whoever signs in next finds nothing of the account before', async ({
  application,
  service,
  folder,
}) => {
  let page = await application.window('workspace');
  await page.getByRole('treeitem').last().click();
  await expect(page.getByRole('tab')).toHaveCount(1);

  await application.shell.answerNextDialog({ paths: [folder] });
  const allow = () => window.torvan.config.set('computerUse.mode', 'allow_all');
  await page.evaluate(allow);
  await page.getByRole('button', { name: t('code:mode.code'), exact: true }).click();
  await page.locator('[data-ui="code.folder.open"]').first().click();
  await expect(page.locator('[data-ui="code.root"]')).toHaveAttribute('data-status', 'ready');
  await page.locator('[data-ui="code.composer"]').fill('Tell nobody');
  await page.getByRole('button', { name: t('code:mode.chat'), exact: true }).click();

  // In the middle of the uploads.
  page = await signOut(application, page, t);
  const person = await newUser(service);
  await enterCredentials(page, person, t);
  await answerSurvey(page, t);
  page = await application.window('workspace');
  await expect(page.getByText(person.email)).toBeVisible();
  await expect(page).not.toHaveTitle('Contracts');
  const found = await page.evaluate(
    async (place) => [
      await window.torvan.config.get('computerUse.mode'),
      await window.torvan.code.recentFolders([place]),
      (await window.torvan.code.terminalOpen({ projectPath: place, cols: 80, rows: 24 })).ok,
      Object.keys(sessionStorage).filter((key) => key.startsWith('torvan.code')),
    ],
    folder,
  );
  expect(await browserFilesHolding(application.userData, ['Tell nobody'])).toEqual([]);
  expect(found).toEqual([{ ok: true, data: 'off' }, { ok: true, data: [] }, false, []]);

  await application.shell.answerNextDialog({ paths: [join(folder, 'Contracts')] });
  await page.getByRole('button', { name: t('content:mainContent.selectFolderFromComputer') }).click();
  await expect(page).toHaveTitle('Contracts');
  await expect(page.locator('[data-ui="document-processing.summary"]')).toContainText('Processing 0');
  await expect(page.getByRole('tab')).toHaveCount(0);
  // It has started itself again, so that the end of the walk would not end it.
  await application.quit();
});

test('whoever signs out in the settings leaves no answer on the disk', async ({ application, service }) => {
  const page = await application.window('workspace');
  await ask(page, 'What do the contracts say?');
  // Whatever it is, the contracts may not have been read yet.
  await expect(page.locator('article')).toContainText('document');
  await page.reload();
  await page
    .getByRole('navigation')
    .getByRole('button', { name: t('common:navigation.chat') })
    .click();
  await page.getByRole('button', { name: 'What do the contracts say?' }).click();
  await expect(page.locator('article')).toContainText('document');
  const kept = () => browserFilesHolding(application.userData, [`${service.address}/core/conversations/`]);
  await expect.poll(kept).not.toEqual([]);

  await page.locator('[data-ui="user-menu.button"]').click();
  await page.getByRole('menuitem', { name: 'Settings' }).click();
  await page
    .getByRole('dialog')
    .getByRole('button', { name: t('settings:logout') })
    .click();
  await application.attach();
  await application.window('auth');
  expect(await kept()).toEqual([]);
  await application.quit();
});
