import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Locator } from '@playwright/test';
import { developmentPages } from './development-pages.ts';
import { expect, test } from './fixtures.ts';
import { signIn } from './steps/sign-in.ts';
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

test('a group gets the folders that its name finds, by keys alone, also those outside the active group', async ({
  application,
  service,
  folder,
}) => {
  const documents = {
    Flat: ['Lease.txt', 'The tenant pays a rent of 900 pounds a month.'],
    Club: ['May.txt', 'Minutes of the meeting: the hedge is to be cut.'],
    Trips: ['Packing.txt', 'Boots, a map and a torch.'],
  };
  for (const [name, [file = '', text = '']] of Object.entries(documents)) {
    await mkdir(join(folder, name));
    await writeFile(join(folder, name, file), text);
  }
  await application.start();
  const page = await signIn(application, service.account);
  await page.goto(`${page.url()}?projectPath=${encodeURIComponent(folder)}`);
  await expect(page.getByText('Done 3')).toBeVisible();
  await page.locator('[data-ui="project-header.root"]').hover();
  await page.getByRole('button', { name: t('common:scopeGroup.modeToggle') }).click();

  const { keyboard } = page;
  const addGroup = async (name: string, reason: string) => {
    await page.getByRole('button', { name: t('common:scopeGroup.addButton') }).click();
    await expect(page.getByRole('textbox', { name: 'Group name' })).toBeFocused();
    await keyboard.type(name);
    await keyboard.press('Tab');
    await keyboard.press('Enter');
    const recommended = page.getByRole('list', { name: 'Recommended folders' }).getByRole('checkbox');
    await expect(recommended).toHaveAccessibleName(new RegExp(reason));
    await keyboard.press('Tab');
    await keyboard.press('Tab');
    await expect(recommended).toBeFocused();
    await keyboard.press('Space');
    await page.getByRole('button', { name: 'Create', exact: true }).press('Enter');
  };
  const files = page.getByRole('treeitem');
  await addGroup('Rent', '^Flat 1 document Recommended from Lease.txt Updated');
  await expect(files).toHaveText(['Flat']);
  await addGroup('Minutes', '^Club 1 document Recommended from May.txt Updated');
  await expect(files).toHaveText(['Club']);
});
