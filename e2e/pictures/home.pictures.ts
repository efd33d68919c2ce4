/*
 * Photographs the workspace from the start without a folder, through loading, missing and empty
 * folders, to several projects and the guide. Each scene opens it for a new user, so it does not
 * depend on folders that another scene has connected. Where a folder should be known, the scene
 * connects it first and then goes to it with openFolder; the scene of a folder on its way leaves
 * the connecting out.
 */
import { rename } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { TestClient } from '#service/testing/test-client.ts';
import { makeFolders } from '../steps/folders.ts';
import { newUser } from '../steps/people.ts';
import { connect, expect, scene } from './studio.ts';

/**
 * Loads the current address again with the folder as projectPath. The other parameters stay, an
 * earlier folder is replaced, and the path is encoded: /a/Dawnwhale UK becomes
 * %2Fa%2FDawnwhale+UK.
 */
async function openFolder(page: Page, folder: string): Promise<void> {
  const address = new URL(page.url());
  address.searchParams.set('projectPath', folder);
  await page.goto(address.href);
}

scene('no folder', async ({ open, take, t, service }) => {
  const page = await open('workspace', await newUser(service));
  const newFolder = page.getByRole('button', { name: t('content:mainContent.startWithNewFolder') });
  await expect(newFolder).toBeVisible();
  await take(page, 'no-folder', { everySize: true });
  // A drag event needs a DataTransfer that lives in the page, so it is made there and passed on as
  // a handle. An empty file with the name of a folder is enough, as nothing is dropped.
  const dataTransfer = await page.evaluateHandle(() => {
    const data = new DataTransfer();
    data.items.add(new File([], 'Dawnwhale UK'));
    return data;
  });
  const zone = page.locator('[data-ui="folder-drop-zone.root"]');
  await zone.dispatchEvent('dragenter', { dataTransfer });
  await take(page, 'no-folder-over');
  // Ends the drag, so that its highlight is gone before the next picture.
  await zone.dispatchEvent('dragleave', { dataTransfer });
  await newFolder.click();
  await expect(page.getByRole('textbox')).toHaveValue(t('content:mainContent.defaultNewFolderName'));
  await take(page, 'new-folder');
});

scene('a folder on its way', async ({ open, take, t, service, folder: parent }) => {
  const page = await open('workspace', await newUser(service));
  const [folder = ''] = await makeFolders(parent, 'Dawnwhale UK');
  // Holds the answer back for 25 seconds, long enough to photograph the loading text. It has to be
  // set before the folder is opened.
  await new TestClient(service).post('/dev/trouble', { path: '/projects', delay_ms: 25_000 });
  await openFolder(page, folder);
  await expect(page.getByText(t('project:projectLoading'))).toBeVisible();
  await take(page, 'loading');
  // This folder was never made, so opening it has to end in the alert.
  await openFolder(page, join(folder, 'gone'));
  await expect(page.getByRole('alert')).toBeVisible();
  await take(page, 'missing');
});

scene('an empty folder', async ({ open, take, t, service, folder }) => {
  const page = await open('workspace', await newUser(service));
  await connect(page, [folder]);
  await openFolder(page, folder);
  await expect(page.getByRole('button', { name: t('content:mainContent.watchTutorial') })).toBeVisible();
  await take(page, 'empty', { everySize: true });
});

scene('projects', async ({ open, take, t, service, folder: parent }) => {
  const page = await open('workspace', await newUser(service));
  const folders = await makeFolders(
    parent,
    '정수기 렌탈 계약',
    'Dawnwhale UK',
    '2025 회의록',
    'Research',
    '인사',
  );
  const [folder = '', other = ''] = folders;
  await connect(page, folders);
  await openFolder(page, folder);
  const dropdown = page.locator('[data-ui="project-dropdown.button"]');
  await dropdown.click();
  await expect(page.getByRole('checkbox')).toHaveCount(5);
  await take(page, 'projects', { everySize: true });

  // Counted from zero, these are the second and third of the five projects; they are the ones to
  // be joined.
  await page.getByRole('checkbox').nth(1).check();
  await page.getByRole('checkbox').nth(2).check();
  await page.getByRole('button', { name: t('project:integrated.create') }).click();
  await take(page, 'join');
  await page.keyboard.press('Escape');

  // Moves the first folder into the second while the page has it open, so its old path no longer
  // exists. The focus event stands for the user coming back to the window, which makes the page
  // notice.
  await rename(folder, join(other, 'moved'));
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await expect(page.getByRole('alert')).toBeVisible();
  await take(page, 'moved');
});

scene('the guide', async ({ open, take, t, service, folder: parent }) => {
  const page = await open('workspace', await newUser(service));
  const folders = await makeFolders(parent, 'Dawnwhale UK');
  await connect(page, folders);
  // The guide is for those without this key. It has to go before openFolder, because the page
  // reads it anew when it loads.
  await page.evaluate(() => localStorage.removeItem('onboarded'));
  await openFolder(page, folders[0] ?? '');
  await expect(page.getByText(t('project:onboarding.step1.title'))).toBeVisible();
  await take(page, 'guide', { everySize: true });
  for (const step of ['guide-2', 'guide-3']) {
    await page.getByRole('button', { name: t('common:next') }).click();
    await take(page, step);
  }
});
