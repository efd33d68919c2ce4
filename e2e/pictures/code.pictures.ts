/*
 * Photographs two states without a folder: the window opened as 'code', and the workspace after
 * its button for code mode has been pressed, both with everySize set.
 */
import { expect, scene } from './studio.ts';

scene('no folder', async ({ open, take, t, service }) => {
  const window = await open('code', service.account);
  await expect(window.getByText(t('code:noProject'))).toBeVisible();
  await take(window, 'window', { everySize: true });

  const page = await open('workspace', service.account);
  await page.getByRole('button', { name: t('code:mode.code'), exact: true }).click();
  await expect(page.getByText(t('code:folder.emptyTitle'))).toBeVisible();
  await take(page, 'first', { everySize: true });
});
