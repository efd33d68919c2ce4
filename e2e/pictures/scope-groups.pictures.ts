/*
 * Pictures groups of folders in two ways. The first scene uses a development page with three
 * groups and shows them inactive, active and empty, then the dialog that chooses folders. The
 * second opens a copy of all samples in the workspace and lets the dialog recommend folders for a
 * description, once with results and once without.
 */
import { cp } from 'node:fs/promises';
import { join } from 'node:path';
import { projectRoot } from '#scripts/lib/project.ts';
import { newUser } from '../steps/people.ts';
import { developmentScene } from './development-scene.ts';
import { expect, scene } from './studio.ts';

developmentScene('groups of folders', async ({ page, developmentPages, language, t, take }) => {
  // The union of keys lets the compiler check the text keys that are put together here.
  const dialogText = (key: 'expandAllButton' | 'createButton') =>
    t(`common:scopeGroup.selectionDialog.${key}`);
  await page.setViewportSize({ width: 1100, height: 760 });
  await developmentPages.open(page, { language, 'scope-groups': '10000' });
  const group = page.locator('[data-ui="scope-group-card.activate"]');
  await expect(group).toHaveCount(3);
  await take(page, 'none-active');
  await group.nth(0).click();
  await expect(page.getByRole('treeitem').first()).toBeVisible();
  await take(page, 'active');
  // The third group is the one without content, hence the name of the picture.
  await group.nth(2).click();
  await take(page, 'empty');

  await page.getByRole('button', { name: t('common:scopeGroup.addButton') }).click();
  await page.getByRole('button', { name: dialogText('expandAllButton') }).click();
  await page.getByRole('checkbox').nth(2).check();
  await take(page, 'choosing');
});

scene('recommended folders', async ({ open, take, t, language, service, folder: parent }) => {
  const page = await open('workspace', await newUser(service));
  const folder = join(parent, 'Dawnwhale');
  await cp(join(projectRoot, 'service/samples'), folder, { recursive: true });
  await page.goto(`${page.url()}?projectPath=${encodeURIComponent(folder)}`);
  // The whole samples folder was copied, so 34 documents are awaited here, while openSample waits
  // for 13 or 4 from a single one.
  await expect(page.getByText(`${t('common:processingStatus.summaryCompleted')} 34`)).toBeVisible();
  await page.locator('[data-ui="project-header.root"]').hover();
  await page.getByRole('button', { name: t('common:scopeGroup.modeToggle') }).click();
  await page.getByRole('button', { name: t('common:scopeGroup.addButton') }).click();
  await expect(page.getByRole('treeitem').first()).toBeVisible();
  await take(page, 'recommendation-idle');

  const about = page.getByRole('textbox', { name: t('common:scopeGroup.selectionDialog.searchLabel') });
  await about.fill(language === 'ko' ? '2025년에 체결한 계약서' : 'contracts and prices');
  await about.press('Enter');
  // The check waits for a first recommendation to appear, so the picture shows results and not the
  // search.
  await page.getByRole('list').getByRole('checkbox').first().check();
  await take(page, 'recommendation', { everySize: true });
  // A subject that the samples don't cover, in Korean for both languages, leads to the empty
  // recommendation.
  await about.fill('우주 탐사');
  await about.press('Enter');
  await expect(page.getByText(t('common:scopeGroup.selectionDialog.recommendation.empty'))).toBeVisible();
  await take(page, 'recommendation-empty');
});
