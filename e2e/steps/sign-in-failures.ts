import { expect, type Page } from '@playwright/test';
import type { ServiceProcess } from '#service/testing/start-service-process.ts';
import { TestClient } from '#service/testing/test-client.ts';
import type { TranslationKey } from '#shared/i18n/keys.ts';
import type { Texts } from '../texts.ts';
import { newGoogleUser, stranger } from './people.ts';
import { enterCredentials } from './sign-in.ts';
import { signUp } from './sign-up.ts';

interface Surroundings {
  /** Shows the sign-in form. */
  page: Page;
  service: ServiceProcess;
  t: Texts;
}

interface SignInFailure {
  isServiceAway?: true;
  /** The call that the service cannot answer. */
  failingCall?: string;
  /** How; by default it fails altogether. */
  status?: number;
  /** What the person does. */
  attempt(surroundings: Surroundings): Promise<void>;
  /** What the page says then. */
  message: TranslationKey;
}

/** What can go wrong before somebody is signed in. */
export const signInFailures: Record<string, SignInFailure> = {
  'wrong password': {
    attempt: ({ page, service, t }) => enterCredentials(page, { ...service.account, password: 'wrong' }, t),
    message: 'auth:wrongCredentials',
  },
  'sign-in without connection': {
    isServiceAway: true,
    attempt: ({ page, service, t }) => enterCredentials(page, service.account, t),
    message: 'errors:noConnection',
  },
  'sign-in at a failing service': {
    failingCall: '/auth/login',
    attempt: ({ page, service, t }) => enterCredentials(page, service.account, t),
    message: 'errors:serviceFailing',
  },
  'too many attempts': {
    failingCall: '/auth/login',
    status: 429,
    attempt: ({ page, service, t }) => enterCredentials(page, service.account, t),
    message: 'errors:tooManyRequests',
  },
  'sign-in at another service': {
    failingCall: '/auth/login',
    status: 404,
    attempt: ({ page, service, t }) => enterCredentials(page, service.account, t),
    message: 'auth:loginFailed',
  },
  'google without connection': {
    isServiceAway: true,
    attempt: ({ page, t }) => page.getByRole('button', { name: t('auth:googleOAuth') }).click(),
    message: 'errors:googleOAuthFailed',
  },
  'taken address': {
    async attempt({ page, service, t }) {
      await page.getByRole('button', { name: t('auth:signup') }).click();
      await signUp(page, { ...stranger(), email: service.account.email }, t);
    },
    message: 'auth:emailAlreadyExists',
  },
  'sign-up without connection': {
    isServiceAway: true,
    async attempt({ page, t }) {
      await page.getByRole('button', { name: t('auth:signup') }).click();
      await signUp(page, stranger(), t);
    },
    message: 'auth:emailSendFailed',
  },
  'password of a google account': {
    async attempt({ page, service, t }) {
      await requestReset(page, (await newGoogleUser(service)).email, t);
    },
    message: 'auth:resetPasswordGoogleOnly',
  },
  'password reset at a failing service': {
    failingCall: '/auth/password/reset-request',
    attempt: ({ page, service, t }) => requestReset(page, service.account.email, t),
    message: 'auth:resetPasswordFailed',
  },
};

/** Lets it happen, to the message that the person then reads. */
export async function provoke(failure: SignInFailure, surroundings: Surroundings): Promise<void> {
  const { page, service, t } = surroundings;
  const { isServiceAway, failingCall: path, status = 500 } = failure;
  if (isServiceAway) await service.kill();
  if (path) await new TestClient(service).post('/dev/trouble', { path, effect: { kind: 'status', status } });
  try {
    await failure.attempt(surroundings);
    await expect(page.getByText(t(failure.message))).toBeVisible();
  } finally {
    if (isServiceAway) await service.restart();
  }
}

async function requestReset(page: Page, email: string, t: Texts): Promise<void> {
  await page.getByRole('button', { name: t('auth:resetPassword') }).click();
  await page.getByRole('textbox', { name: t('auth:email') }).fill(email);
  await page.getByRole('button', { name: t('auth:send') }).click();
}
