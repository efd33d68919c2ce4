import type { Page } from '@playwright/test';
import { TestClient } from '#service/testing/test-client.ts';
import { TEMPORARY_PASSWORD_EXPIRED } from '#shared/service-api/temporary-password.ts';
import { issueTemporaryPassword, newUser, stranger } from '../steps/people.ts';
import { enterCredentials } from '../steps/sign-in.ts';
import { provoke, signInFailures } from '../steps/sign-in-failures.ts';
import { signUp } from '../steps/sign-up.ts';
import type { Texts } from '../texts.ts';
import { expect, scene } from './studio.ts';

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

scene('signing in', async ({ open, take, t, service }) => {
  const page = await open('auth');
  await take(page, 'welcome');
  await press(page, t('common:language'));
  await take(page, 'language');
  await page.keyboard.press('Escape');
  await press(page, t('auth:loginOrSignup'));
  await take(page, 'sign-in');
  await new TestClient(service).post('/dev/trouble', { path: '/auth/login', delay_ms: 1500 });
  await enterCredentials(page, { ...service.account, password: 'wrong' }, t);
  await take(page, 'signing-in');
});

for (const [name, failure] of Object.entries(signInFailures)) {
  scene(`failure: ${name}`, async ({ open, take, t, service }) => {
    const page = await open('auth');
    await press(page, t('auth:loginOrSignup'));
    await provoke(failure, { page, service, t });
    await take(page, `failure-${name.replaceAll(' ', '-')}`);
  });
}

scene('waiting for the service', async ({ open, take, t, service }) => {
  const client = new TestClient(service);
  const effect = { kind: 'status', status: 503 };
  await client.post('/dev/trouble', { path: '/users/me', delay_ms: 5000, times: 1000, effect });
  const page = await open('auth', service.account);
  await expect(page.getByText(t('auth:connecting'))).toBeVisible();
  await take(page, 'connecting');
  await expect(page.getByText(t('errors:serviceFailing'))).toBeVisible();
  await take(page, 'service-failing');
  await page.context().clearCookies();
  await client.delete('/dev/trouble');
  await expect(page.getByRole('button', { name: t('auth:loginOrSignup') })).toBeVisible();
});

scene('an open address', async ({ open, take, t, service }) => {
  const person = stranger();
  await new TestClient(service).post('/auth/email/send', {
    receiver_email: person.email,
    username: person.username,
    password: person.password,
    language: 'ko',
  });
  const page = await open('auth');
  await press(page, t('auth:loginOrSignup'));
  await enterCredentials(page, person, t);
  await expect(page.getByText(person.email)).toBeVisible();
  await take(page, 'address-open');
});

scene('signing up', async ({ open, take, t, shell }) => {
  const page = await open('auth');
  await press(page, t('auth:loginOrSignup'));
  await press(page, t('auth:signup'));
  await take(page, 'sign-up');
  await press(page, t('auth:continue'));
  await expect(page.getByRole('alert')).toHaveCount(4);
  await take(page, 'sign-up-errors');
  await signUp(page, stranger(), t);
  await expect(page.getByRole('heading', { name: t('auth:emailVerification') })).toBeVisible();
  await take(page, 'verification');
  await press(page, t('auth:resendEmail'));
  await expect(page.getByText(t('auth:resendEmailSuccess'))).toBeVisible();
  await take(page, 'verification-resent');
  await shell().openUrl('torvan://auth/email/verify');
  await expect(page.getByRole('dialog')).toBeVisible();
  await take(page, 'verified');
});

scene('resetting a password', async ({ open, take, t, service }) => {
  const page = await open('auth');
  await press(page, t('auth:loginOrSignup'));
  await press(page, t('auth:resetPassword'));
  await take(page, 'reset');
  await page.getByRole('textbox').fill(service.account.email);
  await press(page, t('auth:send'));
  await expect(page.getByText(service.account.email)).toBeVisible();
  await take(page, 'reset-sent');
});

scene('a temporary password', async ({ open, take, t, service }) => {
  const { email } = await newUser(service);
  const password = await issueTemporaryPassword(service, email);
  const page = await open('auth');
  await press(page, t('auth:loginOrSignup'));
  await enterCredentials(page, { email, password }, t);
  const name = t('auth:changeTemporaryPassword.newPassword');
  const field = page.getByRole('textbox', { name, exact: true });
  await expect(field).toBeFocused();
  await take(page, 'new-password', { everySize: true });
  await field.fill('words of my own');
  await page.keyboard.press('Tab');
  await page.keyboard.type('words of your own');
  await expect(page.getByRole('alert')).toBeVisible();
  await take(page, 'new-password-differs');

  await press(page, t('auth:changeTemporaryPassword.backToLogin'));
  const body = { detail: TEMPORARY_PASSWORD_EXPIRED };
  const effect = { kind: 'answer', status: 403, body };
  await new TestClient(service).post('/dev/trouble', { path: '/auth/login', effect });
  await enterCredentials(page, { email, password }, t);
  await expect(page.getByText(t('auth:temporaryPasswordExpired'))).toBeVisible();
  await take(page, 'password-expired');
});

scene('answering the survey', async ({ open, take, t, service }) => {
  const page = await open('auth');
  await press(page, t('auth:loginOrSignup'));
  await enterCredentials(page, await newUser(service), t);
  await takeSurvey(page, take, t);
});

async function takeSurvey(page: Page, take: (page: Page, state: string) => Promise<void>, t: Texts) {
  await expect(page.getByRole('heading', { name: t('onboarding:role.title') })).toBeVisible();
  await take(page, 'survey-role');
  await page.getByText(t('onboarding:role.etc')).click();
  await take(page, 'survey-role-other');
  await page.getByText(t('onboarding:role.research')).click();
  await press(page, t('onboarding:next'));
  await page.getByText(t('onboarding:jtbd.summary')).click();
  await take(page, 'survey-job');
  await press(page, t('onboarding:next'));
  await take(page, 'survey-profile');
  await page.getByRole('textbox', { name: t('onboarding:profile.companyName') }).fill('Torvan');
  await page.getByText(t('onboarding:profile.size_11_100')).click();
  await page.getByRole('textbox', { name: t('onboarding:profile.phone') }).pressSequentially('01012345678');
  await take(page, 'survey-profile-filled');
  await press(page, t('onboarding:next'));
  await take(page, 'survey-channel');
}
