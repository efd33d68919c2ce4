import type { BrowserContext, Page } from '@playwright/test';
import { DEVELOPER_CODE, type TestService } from '#service/testing/start-service.ts';
import type { Application } from '../application.ts';

/** Follows the link in the newest mail to the address, as the service lists it. */
export async function openMailedLink(
  browser: BrowserContext,
  service: TestService,
  address: string,
): Promise<Page> {
  // In a tab of its own: one that has called the application waits for an answer to whether it may.
  const page = await browser.newPage();
  await page.goto(`${service.address}/dev/mails?code=${DEVELOPER_CODE}`);
  await page.getByRole('article').filter({ hasText: address }).first().getByRole('link').click();
  return page;
}

/** Opens the page that stands in for Google, as the application has opened it. */
export async function openGooglePage(page: Page, application: Application): Promise<void> {
  await page.goto((await application.shell.opened())[0] ?? '');
  await page.getByRole('textbox').fill(DEVELOPER_CODE);
  await page.getByRole('button').click();
}

/** The page that ends a visit to the browser links to the application, which the system then starts. */
export async function returnToApplication(page: Page, application: Application): Promise<void> {
  await application.startAgain(await linkToApplication(page));
}

export async function linkToApplication(page: Page): Promise<string> {
  return (await page.locator('a.primary[href^="torvan:"]').getAttribute('href')) ?? '';
}
