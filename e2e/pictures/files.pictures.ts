/*
 * Leads one development page with the files of a folder through processing, failed files, search,
 * the menu of a file and the loss of the service. The steps share the page, so Escape clears the
 * popover and the menu away before the next one.
 */
import { developmentScene as scene } from './development-scene.ts';
import { expect } from './studio.ts';

scene('the files of a folder', async ({ page, developmentPages, language, t, take }) => {
  await page.setViewportSize({ width: 1100, height: 760 });
  await developmentPages.open(page, { language, files: '' });
  const card = page.locator('[data-ui="document-processing.card"]');
  await expect(page.locator('[data-ui="processing-notification-notice.root"]')).toBeVisible();
  // Sends the event for folding the file tree straight to the window, without a click on any
  // control.
  await page.evaluate(() => window.dispatchEvent(new Event('file-tree:toggle-collapse')));
  await take(page, 'processing');

  await page.getByRole('button', { name: t('common:processingNotificationNotice.confirm') }).click();
  await card.getByRole('button', { name: t('common:processingStatus.showDetails') }).click();
  await card.getByRole('button', { name: t('common:processingStatus.groupFailed') }).click();
  await expect(page.locator('[data-ui="processing-files-popover.row"]').first()).toBeVisible();
  await take(page, 'not-processed');
  await page.keyboard.press('Escape');

  await page.getByRole('combobox').fill('계약');
  // The same word goes into two fields, so that a single picture shows both searches.
  await page.getByLabel('@').fill('계약');
  await expect(page.getByRole('option').first()).toBeVisible();
  await take(page, 'search');

  await page.getByRole('treeitem', { name: 'Launch plan.pptx' }).click({ button: 'right' });
  await expect(page.getByRole('menu')).toBeVisible();
  await take(page, 'menu');
  await page.keyboard.press('Escape');

  await page.getByRole('button', { name: 'Lose the service' }).click();
  await take(page, 'service-away');
});
