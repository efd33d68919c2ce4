import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { silence, withSilentDrive } from '#main/core/user-files/testing/silent-drive.ts';
import { runsOnElectron } from '#scripts/running/application.ts';
import { expect, test } from './fixtures.ts';
import { openFolder } from './steps/open-folder.ts';
import { signIn } from './steps/sign-in.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');

const untilReady = (page: Page) =>
  expect(page.locator('[data-ui="document-processing.summary"]')).toContainText('Processing 0');

test.skip(runsOnElectron(), 'Only the main process on Chromium can be made to see a silent drive');
test.use({ environment: ({ folder }, use) => use(withSilentDrive(join(folder, 'network'))) });

test('a network drive that has stopped answering stops nothing else, nor the end', async ({
  application,
  service,
  folder,
}) => {
  const [network, local] = [join(folder, 'network'), join(folder, 'local')];
  for (const place of [network, local]) {
    await mkdir(place);
    for (const name of ['Lease', 'Minutes', 'Plan']) await writeFile(join(place, `${name}.md`), `# ${name}`);
  }
  await application.start();
  await signIn(application, service.account);
  await openFolder(application, network);
  const [, networkPage] = (await application.windows('workspace', 2)) as [Page, Page];
  await expect(networkPage.getByRole('treeitem', { name: 'Lease' })).toBeVisible();
  await untilReady(networkPage);

  const speakAgain = silence(network);
  try {
    await openFolder(application, local);
    const localPage = (await application.windows('workspace', 3)).at(-1) as Page;
    await expect(localPage.getByRole('treeitem', { name: 'Lease' })).toBeVisible();
    await untilReady(localPage);
    await networkPage.evaluate(() => window.dispatchEvent(new Event('focus')));
    await expect(networkPage.getByText(t('errors:folderSilentTitle'))).toBeVisible();
    await expect(networkPage.getByRole('treeitem', { name: 'Lease' })).toBeVisible();
    await application.quit();
  } finally {
    speakAgain();
  }
});
