import { basename } from 'node:path';
import { TestClient } from '#service/testing/test-client.ts';
import type { Application } from './application.ts';
import { expect, test } from './fixtures.ts';
import { answerSurvey } from './steps/answer-survey.ts';
import { chooseLanguage } from './steps/choose-language.ts';
import { stranger } from './steps/people.ts';
import { enterCredentials, signIn } from './steps/sign-in.ts';
import { openGooglePage, openMailedLink, returnToApplication } from './steps/web-browser.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');

/** Whether the menu leads to folders. */
async function opensFolders({ shell }: Application): Promise<boolean> {
  return /"label":"Open in New Window[^}]*"enabled":true/.test(
    JSON.stringify(await shell.menu('application')),
  );
}

test('an address that was never verified lets nobody in, whatever way they try', async ({
  application,
  service,
  folder,
  context: browser,
}) => {
  const person = stranger();
  const { email, username, password } = person;
  const client = new TestClient(service);
  await client.post('/auth/email/send', { receiver_email: email, username, password, language: 'en' });

  await application.start();
  let page = await application.window('auth');
  await page.getByRole('button', { name: t('auth:loginOrSignup') }).click();
  await enterCredentials(page, person);
  await expect(page.getByText(t('auth:emailUnverified'))).toBeVisible();
  await page.getByRole('button', { name: t('auth:tryAnotherEmail') }).click();
  await application.startAgain('torvan://auth/email/verify');
  await application.startAgain(`--open-project=${folder}`);
  await chooseLanguage(page, 'ko');
  await chooseLanguage(page, 'en');
  expect(await opensFolders(application)).toBe(false);
  expect(await application.openWindowTypes()).toEqual(['auth']);

  await application.quit();
  await application.start();
  page = await application.window('auth');
  await expect(page.getByText(email)).toBeVisible();
  expect(await application.openWindowTypes()).toEqual(['auth']);

  // Once it is verified, the folder asked for opens behind the survey.
  await application.startAgain(`--open-project=${folder}`);
  await returnToApplication(await openMailedLink(browser, service, email), application);
  await answerSurvey(page, t);
  const workspace = await application.window('workspace');
  await expect.poll(() => workspace.title()).toBe(basename(folder));
  expect(await opensFolders(application)).toBe(true);
});

test('a start that waits for the service says so, and goes on by itself', async ({
  application,
  service,
}) => {
  const client = new TestClient(service);
  const trouble = (effect: object) => client.post('/dev/trouble', { path: '/users/me', ...effect });
  const isIn = async () => {
    await expect((await application.window('workspace')).getByText(service.account.email)).toBeVisible();
    await expect.poll(() => application.openWindowTypes()).toEqual(['workspace']);
  };
  await application.start();
  await signIn(application, service.account);
  await isIn();
  await application.quit();

  // A network that never answers, then one that refuses.
  await trouble({ delay_ms: 60_000, times: 1000 });
  await application.start();
  const page = await application.window('auth');
  await expect(page.getByText(t('auth:connecting'))).toBeVisible();
  await service.kill();
  await expect(page.getByText(t('errors:noConnection'))).toBeVisible();
  await service.restart();
  await isIn();

  const status = (code: number) => ({ times: 1000, effect: { kind: 'status', status: code } });
  await trouble(status(503));
  const workspace = await application.window('workspace');
  await workspace.evaluate(() => window.torvan.app.openTeamAdminWindow());
  const administration = await application.window('team-admin');
  await expect(administration.getByText(t('errors:serviceFailing'))).toBeVisible();
  await client.delete('/dev/trouble');
  await trouble(status(401));
  await expect(administration.getByText(t('errors:sessionExpired'))).toBeVisible();
  await client.delete('/dev/trouble');
  await administration.getByRole('button', { name: t('errors:signInAgain') }).click();
  await application.attach();
  await application.window('auth');
});

test('who comes back from Google finds what became of it on whatever screen they left', async ({
  application,
  context: browser,
}) => {
  await application.start();
  const page = await application.window('auth');
  await page.getByRole('button', { name: t('auth:loginOrSignup') }).click();
  await page.getByRole('button', { name: t('auth:googleOAuth') }).click();
  await expect.poll(() => application.shell.opened()).toHaveLength(1);
  await page.reload();
  await expect(page.getByRole('button', { name: t('auth:loginOrSignup') })).toBeVisible();

  const googlePage = await browser.newPage();
  await openGooglePage(googlePage, application);
  const refusal = await googlePage.locator('a[href^="torvan:"]').getAttribute('href');
  await application.startAgain(refusal ?? '');
  await expect(page.getByText(t('errors:googleOAuthFailed'))).toBeVisible();
  await googlePage.getByRole('textbox').fill(stranger().email);
  await googlePage.locator('button.primary').click();
  await returnToApplication(googlePage, application);
  await expect(page.getByRole('heading', { name: t('onboarding:role.title') })).toBeVisible();
});
