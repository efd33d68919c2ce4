import type { Page } from '@playwright/test';
import type { TestService } from '#service/testing/start-service.ts';
import type { Application } from '../application.ts';
import { textsIn } from '../texts.ts';

type Credentials = Pick<TestService['account'], 'email' | 'password'>;

/**
 * Signs in at the welcome screen; answers with the window that the application opens for it. The guide for newcomers
 * has been seen.
 */
export async function signIn(application: Application, credentials: Credentials): Promise<Page> {
  const page = await application.window('auth');
  await page.evaluate(() => localStorage.setItem('onboarded', 'true'));
  await page.getByRole('button', { name: 'Sign in or sign up' }).click();
  await enterCredentials(page, credentials);
  return application.window('workspace');
}

/** At the sign-in form, to its end: whatever comes then, comes. */
export async function enterCredentials(
  page: Page,
  { email, password }: Credentials,
  t = textsIn('en'),
): Promise<void> {
  await page.getByRole('textbox', { name: t('auth:email') }).fill(email);
  await page.getByRole('textbox', { name: t('auth:password') }).fill(password);
  await page.getByRole('button', { name: t('auth:login'), exact: true }).click();
}
