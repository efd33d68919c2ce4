import { cp, mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { projectRoot } from '#scripts/lib/project.ts';
import { expect, scene } from './studio.ts';

scene('signed in', async ({ open, take, service }) => {
  const page = await open('workspace', service.account);
  await expect(page.getByText(service.account.email)).toBeVisible();
  await take(page, 'signed-in', { everySize: true });
  await page.locator('[data-ui="user-menu.button"]').click();
  await take(page, 'user-menu');
});

scene('signed out meanwhile', async ({ open, take, t }) => {
  const page = await open('workspace');
  await expect(page.getByRole('button', { name: t('common:user') })).toBeVisible();
  await take(page, 'signed-out');
});

scene('documents side by side', async ({ open, take, t, service }) => {
  const folder = join(await mkdtemp(join(tmpdir(), 'torvan-pictures-')), 'Dawnwhale UK');
  await cp(join(projectRoot, 'service/samples/UK office'), folder, { recursive: true });
  const page = await open('workspace', service.account);
  await page.goto(`${page.url()}?projectPath=${encodeURIComponent(folder)}`);
  await expect(page.getByText(`${t('common:processingStatus.summaryCompleted')} 13`)).toBeVisible();
  const file = (name: string) => page.getByRole('treeitem', { name });
  const tab = (name: string) => page.getByRole('tab', { name });

  await file('Distribution agreement.pdf').click();
  await page.getByRole('button', { name: t('content:mainContent.splitViewButton') }).click();
  await take(page, 'split-guide');
  await file('Launch meeting.md').click();
  await file('UK price list').click();
  await tab('Launch meeting.md').click();
  await expect(page.getByRole('heading', { name: 'Launch date' })).toBeVisible();
  await take(page, 'documents', { everySize: true });

  await tab('UK price list').click({ button: 'right' });
  await take(page, 'tab-menu');
});
