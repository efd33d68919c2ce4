import { developmentScene as scene } from './development-scene.ts';
import { expect } from './studio.ts';

scene('groups of folders', async ({ page, developmentPages, language, t, take }) => {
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
  await group.nth(2).click();
  await take(page, 'empty');

  await page.getByRole('button', { name: t('common:scopeGroup.addButton') }).click();
  await page.getByRole('button', { name: dialogText('expandAllButton') }).click();
  await page.getByRole('checkbox').nth(2).check();
  await take(page, 'choosing');
});
