import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { makeFolders } from './steps/folders.ts';
import { openFolder } from './steps/open-folder.ts';
import { signIn } from './steps/sign-in.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');

test('windows say that the service is away and go on by themselves, with what was typed', async ({
  application,
  service,
  folder,
}) => {
  const [plans = '', offers = '', orders = ''] = await makeFolders(folder, 'Plans', 'Offers', 'Orders');
  await application.start();
  const page = await signIn(application, service.account);
  const workspace = page.url();
  const open = (path: string) => page.goto(`${workspace}?projectPath=${encodeURIComponent(path)}`);
  const question = page.getByRole('textbox', { name: t('content:mainContent.searchPlaceholder') });
  await open(plans);
  await question.fill('Which plan is the cheapest?');
  await openFolder(application, orders);
  const ordersPage = (await application.windows('workspace', 2)).at(-1) as Page;
  const status = ordersPage.locator('[data-ui^="document-processing."]');
  await expect(status).toContainText(`${t('common:processingStatus.summaryCompleted')} 1`);

  await service.kill();
  await writeFile(join(orders, 'second.txt'), 'Written meanwhile.');
  await ordersPage.evaluate(async (path) => {
    const project = await window.torvan.project.getProjectId(path);
    if (project.ok && project.data) await window.torvan.docSync.refresh(project.data);
  }, orders);
  await open(offers);
  await expect(page.getByText(t('project:projectLoadFailed'))).toBeVisible();
  await expect(page.getByText(t('errors:noConnection'))).toBeVisible();
  await expect(status.getByText(t('common:processingStatus.pausedTitle'))).toBeVisible();

  await service.restart();
  await expect(page.getByRole('treeitem', { name: 'notes.md' })).toBeVisible();
  await expect(status).toContainText(`${t('common:processingStatus.summaryCompleted')} 2`, {
    useInnerText: true,
  });
  await open(plans);
  await expect(question).toHaveText('Which plan is the cheapest?');
});
