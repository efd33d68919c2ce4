import { expect, type Locator, test } from '@playwright/test';
import { developmentPages } from './development-pages.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');

test('the folders for a new group have all the room of its dialog', async ({ page }) => {
  await page.setViewportSize({ width: 1280, height: 800 });
  await developmentPages.open(page, { language: 'en', 'scope-groups': '10000' });
  await page.getByRole('button', { name: t('common:scopeGroup.addButton') }).click();
  const dialog = page.getByRole('dialog');
  await expect(dialog.getByRole('treeitem').first()).toBeVisible();
  const create = dialog.getByRole('button', {
    name: t('common:scopeGroup.selectionDialog.createButton'),
    exact: true,
  });
  const lowerEdge = async (element: Locator) => {
    const { y = 0, height = 0 } = (await element.boundingBox()) ?? {};
    return y + height;
  };
  await expect.poll(async () => (await lowerEdge(dialog)) - (await lowerEdge(create))).toBeLessThan(30);
});
