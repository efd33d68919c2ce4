import { DevelopmentPages } from '../development-pages.ts';
import { expect, inEveryLanguage, studio } from './studio.ts';

const withDevelopmentPages = studio.extend<object, { developmentPages: DevelopmentPages }>({
  developmentPages: [
    // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the names that a fixture needs from here.
    async ({}, use) => {
      const pages = await DevelopmentPages.build();
      await use(pages);
      await pages.remove();
    },
    { scope: 'worker' },
  ],
});
const scene = inEveryLanguage(withDevelopmentPages);

scene('the shared components', async ({ page, developmentPages, language, take }) => {
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  // High enough for all of them: notes go when their page scrolls.
  await page.setViewportSize({ width: 1000, height: 2000 });
  await developmentPages.open(page, { language });
  await expect(page.getByRole('heading').first()).toBeVisible();
  await take(page, 'all');

  for (const name of ['note', 'card']) {
    const button = page.getByRole('button', { name, exact: true });
    await button.focus();
    await expect(button).toHaveAttribute('aria-describedby');
    await take(page, `tooltip-${name}`);
  }
  await press('panel');
  await take(page, 'popover');
  await page.keyboard.press('Escape');

  await press('confirm');
  await take(page, 'dialog-confirm');
  await page.emulateMedia({ forcedColors: 'active' });
  await take(page, 'system-colours');
  await page.emulateMedia({ forcedColors: null });
  await page.keyboard.press('Escape');
  await press('form');
  await take(page, 'dialog-form');
  await page.keyboard.press('Escape');

  for (const name of ['success', 'error', 'loading']) await press(name);
  await take(page, 'toasts');
});

scene('the document viewers', async ({ page, developmentPages, language, take }) => {
  await page.setViewportSize({ width: 1440, height: 1124 });
  await developmentPages.open(page, { language, viewers: 'all' });
  // Reading the picture takes the longest.
  await expect(page.locator('figure mark')).toBeVisible({ timeout: 50_000 });
  await take(page, 'viewers');
});
