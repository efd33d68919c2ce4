import { rename } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { Page } from '@playwright/test';
import type { Application } from './application.ts';
import { expect, test } from './fixtures.ts';
import { makeFolders } from './steps/folders.ts';
import { openFolder } from './steps/open-folder.ts';
import { signIn } from './steps/sign-in.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
const inTree = (page: Page, name: string) => page.getByRole('treeitem', { name });
const projects = (page: Page) => page.locator('[data-ui="project-dropdown.button"]');

/** Until then people are asked before the folder or the application closes. */
async function untilReady(page: Page): Promise<void> {
  await expect(page.locator('[data-ui="document-processing.summary"]')).toContainText('Processing 0');
}

/** By the system's dialog. */
async function chooseFolder(application: Application, page: Page, button: string, folder: string) {
  await application.shell.answerNextDialog({ paths: [folder] });
  await press(page, button);
  await expect(page).toHaveTitle(basename(folder));
  await untilReady(page);
}

async function switchGroupMode(page: Page): Promise<void> {
  await page.locator('[data-ui="project-header.root"]').hover();
  await press(page, t('common:scopeGroup.modeToggle'));
}

async function addGroup(page: Page, folderName: string): Promise<void> {
  await press(page, t('common:scopeGroup.addButton'));
  const box = t('common:scopeGroup.selectionDialog.selectFolder', { name: folderName });
  await page.getByRole('checkbox', { name: box }).check();
  await press(page, t('common:scopeGroup.selectionDialog.createButton'));
}

test('folders become one project that shows the documents of all', async ({
  application,
  service,
  folder,
}) => {
  const [contracts = '', minutes = ''] = await makeFolders(folder, 'Contracts', 'Minutes');
  await application.start();
  const page = await signIn(application, service.account);
  await chooseFolder(application, page, t('content:mainContent.selectFolderFromComputer'), contracts);
  await projects(page).click();
  await chooseFolder(application, page, t('content:mainContent.openFolder'), minutes);

  await projects(page).click();
  for (const name of ['Contracts', 'Minutes']) await page.getByRole('checkbox', { name }).check();
  await press(page, t('project:integrated.create'));
  await expect(page.getByText(t('project:integrated.totalDocuments'))).toBeVisible();
  await page.keyboard.press('Enter');
  await expect(inTree(page, 'Contracts')).toBeVisible();
  await expect(inTree(page, 'Minutes')).toBeVisible();
  await expect(projects(page)).toHaveText('Contracts+Minutes');
  await untilReady(page);
});

test('a group narrows the documents to some folders, and a folder that was moved is known again', async ({
  application,
  service,
  folder,
}) => {
  const [company, moved] = [join(folder, 'Company'), join(folder, 'Archive')];
  await makeFolders(company, 'Contracts', 'Minutes');
  await application.start();
  const page = await signIn(application, service.account);
  await chooseFolder(application, page, t('content:mainContent.selectFolderFromComputer'), company);
  await switchGroupMode(page);
  await addGroup(page, 'Contracts');
  await expect(inTree(page, 'Contracts')).toBeVisible();
  await expect(inTree(page, 'Minutes')).toBeHidden();

  await rename(company, moved);
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await expect(page.getByText(t('errors:folderNotFoundTitle'))).toBeVisible();
  await application.shell.answerNextDialog({ paths: [moved] });
  await press(page, t('common:openFolder'));
  await expect(page).toHaveTitle(basename(moved));
  // Its groups came along: it is the same project.
  await expect(page.getByRole('button', { name: /^New Group 1/ })).toBeVisible();
  await expect(inTree(page, 'Contracts')).toBeVisible();
  await untilReady(page);
});

test('all windows of a folder cover the same documents', async ({ application, service, folder }) => {
  await makeFolders(folder, 'Contracts', 'Minutes');
  await application.start();
  const first = await signIn(application, service.account);
  await chooseFolder(application, first, t('content:mainContent.selectFolderFromComputer'), folder);
  await openFolder(application, folder);
  const windows = await application.windows('workspace', 2);
  const second = windows.find((page) => page !== first) as Page;
  await expect(inTree(second, 'Minutes')).toBeVisible();

  await switchGroupMode(first);
  await addGroup(first, 'Contracts');
  for (const page of windows) {
    await expect(page.getByRole('button', { name: /^New Group 1/ })).toBeVisible();
    await expect(inTree(page, 'Contracts')).toBeVisible();
    await expect(inTree(page, 'Minutes')).toBeHidden();
  }
  await untilReady(second);
  await switchGroupMode(second);
  for (const page of windows) await expect(inTree(page, 'Minutes')).toBeVisible();
});
