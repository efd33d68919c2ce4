import type { Page } from '@playwright/test';
import type { Application } from '../application.ts';
import { textsIn } from '../texts.ts';

/** The application starts anew; answers with its sign-in form. */
export async function signOut(application: Application, workspace: Page, t = textsIn('en')): Promise<Page> {
  await workspace.locator('[data-ui="user-menu.button"]').click();
  await workspace.getByRole('menuitem', { name: t('common:logout') }).click();
  await application.attach();
  const page = await application.window('auth');
  await page.getByRole('button', { name: t('auth:loginOrSignup') }).click();
  return page;
}
