import { basename, relative, sep } from 'node:path';
import type { Application } from './application.ts';
import { expect, test } from './fixtures.ts';
import { signIn } from './steps/sign-in.ts';
import { linkToApplication, openGooglePage } from './steps/web-browser.ts';

/** Of the window before the others: its folder, or the application where it shows none. */
async function focusedTitle({ shell }: Application): Promise<string | undefined> {
  return (await shell.windows()).find(({ isFocused }) => isFocused)?.title;
}

test('a second launch brings the folder it names to the front, however it is written', async ({
  application,
  service,
  folder,
}) => {
  await application.start();
  await signIn(application, service.account);
  for (const spelling of [folder, `"${folder}${sep}"`, relative(process.cwd(), folder)]) {
    await application.startAgain(`--open-project=${spelling}`);
    await expect.poll(() => focusedTitle(application)).toBe(basename(folder));
    await application.startAgain('--open-project');
    await expect.poll(() => focusedTitle(application)).toBe('Torvan');
  }
});

test('a second launch shows a window to work in, wherever the others are', async ({
  application,
  service,
}) => {
  await application.start();
  const workspace = await signIn(application, service.account);
  await expect.poll(() => application.openWindowTypes()).toEqual(['workspace']);
  const { shell } = application;
  const [{ id } = { id: 0 }] = await shell.windows();
  await shell.minimizeWindow(id);
  await application.startAgain();
  await expect.poll(shell.windows).toMatchObject([{ isFocused: true, isMinimized: false }]);

  await workspace.evaluate(() => window.torvan.app.openTeamAdminWindow());
  await application.window('team-admin');
  await shell.closeWindow(id);
  await expect.poll(() => application.openWindowTypes()).toEqual(['team-admin']);
  await application.startAgain('torvan://auth/email/verify');
  await expect.poll(() => application.openWindowTypes()).toEqual(['team-admin', 'workspace']);
});

test('the first launch opens the folder it names once its user is signed in', async ({
  application,
  service,
  folder,
}) => {
  await application.start(`--open-project=${folder}`);
  await signIn(application, service.account);
  await expect.poll(() => focusedTitle(application)).toBe(basename(folder));
  await expect.poll(() => application.openWindowTypes()).toEqual(['workspace']);
});

test('before anybody is signed in a folder leads to the sign-in window', async ({ application, folder }) => {
  await application.start();
  const page = await application.window('auth');
  await expect(page.getByRole('button', { name: 'Sign in or sign up' })).toBeVisible();
  await application.startAgain(`--open-project=${folder}`);
  await application.startAgain('torvan://auth/email/verify');
  await expect(page.getByRole('dialog', { name: 'Sign in to continue' })).toBeVisible();
  expect(await application.openWindowTypes()).toEqual(['auth']);
});

test('news by the link that starts the application waits for its first window', async ({ application }) => {
  await application.start('torvan://auth/email/verify');
  const page = await application.window('auth');
  await expect(page.getByRole('dialog', { name: 'Sign in to continue' })).toBeVisible();
});

test('a link that starts the application finishes the sign-in that began before it ended', async ({
  application,
  service,
  page: browser,
}) => {
  await application.start();
  const page = await application.window('auth');
  await page.getByRole('button', { name: 'Sign in or sign up' }).click();
  await page.getByRole('button', { name: 'Continue with Google' }).click();
  await expect.poll(() => application.shell.opened()).toHaveLength(1);
  await openGooglePage(browser, application);
  await application.quit();

  await browser.getByRole('button', { name: service.account.email }).click();
  await application.start(await linkToApplication(browser));
  const workspace = await application.window('workspace');
  await expect(workspace.getByText(service.account.email)).toBeVisible();
});
