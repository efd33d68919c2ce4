import type { Page } from '@playwright/test';

/** What the service knows the signed-in user by. */
export async function sessionTokens(page: Page): Promise<string[]> {
  // Playwright's own list is that of Electron's first session, which no window uses.
  const devTools = await page.context().newCDPSession(page);
  const { cookies } = await devTools.send('Network.getAllCookies');
  await devTools.detach();
  return cookies.filter(({ name }) => /^(access|refresh)_token$/.test(name)).map(({ value }) => value);
}
