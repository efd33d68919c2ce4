import { expect, test } from './fixtures.ts';
import { signIn } from './steps/sign-in.ts';

test('outside apps are connected in the browser, and disconnected', async ({
  application,
  service,
  context: browser,
}) => {
  await application.start();
  const page = await signIn(application, service.account);
  await page.locator('[data-ui="user-menu.button"]').click();
  await page.getByRole('menuitem', { name: 'Settings' }).click();
  await page.getByRole('tab', { name: 'External Apps' }).click();

  for (const [index, name] of ['Kelbrin', 'Notion'].entries()) {
    const card = page.getByRole('article').filter({ has: page.getByRole('heading', { name }) });
    await card.getByRole('button', { name: 'Connect' }).click();
    await expect.poll(() => application.shell.opened()).toHaveLength(index + 1);
    const consent = await browser.newPage();
    await consent.goto((await application.shell.opened()).at(-1) ?? '');
    await consent.getByRole('button').click();
    await card.getByRole('button', { name: 'Disconnect' }).click();
    await expect(card.getByRole('button', { name: 'Connect' })).toBeVisible();
  }
});
