import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { runsOnElectron } from '#scripts/running/application.ts';
import type { TestService } from '#service/testing/start-service.ts';
import { TestClient } from '#service/testing/test-client.ts';
import { supportedLanguages } from '#shared/i18n/language.ts';
import type { Application } from './application.ts';
import { expect, test } from './fixtures.ts';
import { answerSurvey } from './steps/answer-survey.ts';
import { chooseLanguage } from './steps/choose-language.ts';
import { filesHolding } from './steps/files-holding.ts';
import { issueTemporaryPassword, newUser, stranger } from './steps/people.ts';
import { sessionTokens } from './steps/session-tokens.ts';
import { enterCredentials, signIn } from './steps/sign-in.ts';
import { provoke, signInFailures } from './steps/sign-in-failures.ts';
import { signOut } from './steps/sign-out.ts';
import { signUp } from './steps/sign-up.ts';
import { openGooglePage, openMailedLink, returnToApplication } from './steps/web-browser.ts';
import { textsIn } from './texts.ts';

for (const language of supportedLanguages) {
  test(`an account from its sign-up to its second way in, in ${language}`, async ({
    application,
    service,
    context: browser,
  }) => {
    const t = textsIn(language);
    const person = stranger();
    const { email } = person;
    const newPassword = 'another password';
    const secrets = [person.password, newPassword];

    await application.start();
    let page = await application.window('auth');
    await chooseLanguage(page, language);
    await page.getByRole('button', { name: t('auth:loginOrSignup') }).click();
    await page.getByRole('button', { name: t('auth:signup') }).click();
    await signUp(page, person, t);
    await expect(page.getByText(email)).toBeVisible();
    await returnToApplication(await openMailedLink(browser, service, email), application);
    await page.getByRole('button', { name: t('auth:goToLogin') }).click();
    await enterCredentials(page, person, t);
    await answerSurvey(page, t);
    secrets.push(...(await signedInAs(application, email)));

    await application.quit();
    await application.start();
    secrets.push(...(await signedInAs(application, email)));

    page = await signOut(application, await application.window('workspace'), t);
    expect(await acceptedTokens(service, secrets)).toEqual([]);
    await page.getByRole('button', { name: t('auth:resetPassword') }).click();
    await page.getByRole('textbox', { name: t('auth:email') }).fill(email);
    await page.getByRole('button', { name: t('auth:send') }).click();
    await expect(page.getByText(email)).toBeVisible();
    const resetPage = await openMailedLink(browser, service, email);
    await resetPage.getByRole('textbox').fill(newPassword);
    await resetPage.getByRole('button').click();
    await returnToApplication(resetPage, application);
    await page.getByRole('button', { name: t('auth:backToLogin') }).click();
    await enterCredentials(page, { email, password: newPassword }, t);
    secrets.push(...(await signedInAs(application, email)));

    page = await signOut(application, await application.window('workspace'), t);
    await page.getByRole('button', { name: t('auth:googleOAuth') }).click();
    await expect.poll(() => application.shell.opened()).toHaveLength(1);
    const googlePage = await browser.newPage();
    await openGooglePage(googlePage, application);
    await googlePage.getByRole('button', { name: email }).click();
    await returnToApplication(googlePage, application);
    secrets.push(...(await signedInAs(application, email)));

    await application.quit();
    expect(secrets).toHaveLength(10);
    expect(await filesHolding(application.userData, secrets)).toEqual([]);
  });
}

test('whoever gets a temporary password sets one of their own before anything else', async ({
  application,
  service,
}) => {
  const t = textsIn('en');
  const { email } = await newUser(service);
  const temporary = await issueTemporaryPassword(service, email);
  const own = 'words of my own';
  await application.start();
  let page = await application.window('auth');
  await page.getByRole('button', { name: t('auth:loginOrSignup') }).click();
  await enterCredentials(page, { email, password: temporary }, t);
  const title = t('auth:changeTemporaryPassword.title');
  await expect(page.getByRole('heading', { name: title })).toBeVisible();

  await application.quit();
  await application.start();
  page = await application.window('auth');
  await expect(page.getByRole('heading', { name: title })).toBeVisible();
  expect(await application.openWindowTypes()).toEqual(['auth']);
  // The first field has the focus.
  await page.keyboard.type(own);
  await page.keyboard.press('Tab');
  await page.keyboard.type(own);
  await page.keyboard.press('Enter');
  await answerSurvey(page, t);
  const tokens = await signedInAs(application, email);

  await application.quit();
  expect(await filesHolding(application.userData, [temporary, own, ...tokens])).toEqual([]);
  expect(application.log).not.toContain(own);
});

test('a failure says what happened', async ({ application, service }) => {
  await application.start();
  const page = await application.window('auth');
  const t = textsIn('en');
  for (const [name, failure] of Object.entries(signInFailures)) {
    await test.step(name, async () => {
      await page.reload();
      await page.getByRole('button', { name: t('auth:loginOrSignup') }).click();
      await provoke(failure, { page, service, t });
    });
  }
});

test('a user stays signed in though the browser has lost its cookies', async ({ application, service }) => {
  test.skip(runsOnElectron(), 'Electron keeps them elsewhere');
  const { email } = service.account;
  await application.start();
  await signIn(application, service.account);
  await application.quit();
  await rm(join(application.userData, 'chromium-shell/profile'), { recursive: true });
  await application.start();
  await expect((await application.window('workspace')).getByText(email)).toBeVisible();
});

test('the owner of a team invites a member, changes their role and removes them', async ({
  application,
  service,
}) => {
  const { email } = await newUser(service);
  await application.start();
  const workspace = await signIn(application, service.account);
  await workspace.locator('[data-ui="user-menu.button"]').click();
  await workspace.getByRole('menuitem', { name: 'Settings' }).click();
  await workspace.getByRole('button', { name: 'Members & Plan' }).click();
  const page = await application.window('team-admin');

  await page.getByRole('button', { name: 'Invite Members' }).click();
  await page.keyboard.type(email);
  await page.getByRole('button', { name: 'Add Email' }).click();
  await page.keyboard.type('nobody@example.com');
  await page.getByRole('button', { name: 'Invite 2 Members' }).click();
  await expect(page.getByText('Members have been invited')).toBeVisible();
  // The account is in Korean, the window is not.
  await expect(page.getByText('nobody@example.com: no confirmed Torvan account')).toBeVisible();

  const member = page.getByRole('row').filter({ hasText: email });
  await member.getByRole('button', { name: 'Role' }).click();
  await page.getByRole('option', { name: 'Member' }).click();
  await expect(member.getByRole('button', { name: 'Role' })).toHaveText('Member');

  await member.getByRole('button', { name: 'Remove' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Remove' }).click();
  await expect(member).toHaveCount(0);
  await expect(page.getByRole('row').filter({ hasText: service.account.email })).toBeVisible();
});

/** The application is open for this user; answers with the tokens of the session. */
async function signedInAs(application: Application, email: string): Promise<string[]> {
  const page = await application.window('workspace');
  await expect(page.getByText(email)).toBeVisible();
  await expect.poll(() => application.openWindowTypes()).toEqual(['workspace']);
  return sessionTokens(page);
}

/** Those with which the service still lets somebody in. */
async function acceptedTokens(service: TestService, tokens: readonly string[]): Promise<string[]> {
  const accepted: string[] = [];
  for (const token of tokens) {
    const client = new TestClient(service);
    client.cookies.set('access_token', encodeURIComponent(token));
    if ((await client.get('/users/me')).status === 200) accepted.push(token);
  }
  return accepted;
}
