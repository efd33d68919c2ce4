import type { Page } from '@playwright/test';
import type { Texts } from '../texts.ts';
import type { Person } from './people.ts';

/** At the sign-up form, to its end: whatever comes then, comes. */
export async function signUp(page: Page, { email, username, password }: Person, t: Texts): Promise<void> {
  await page.getByRole('textbox', { name: t('auth:email') }).fill(email);
  await page.getByRole('textbox', { name: t('auth:name') }).fill(username);
  await page.getByRole('textbox', { name: t('auth:password'), exact: true }).fill(password);
  await page.getByRole('textbox', { name: t('auth:passwordConfirm') }).fill(password);
  await page.getByRole('button', { name: t('auth:continue'), exact: true }).click();
}
