import { expect, test } from '@playwright/test';
import { developmentPages } from './development-pages.ts';
import { findBarriers } from './steps/find-barriers.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');
const pages = { components: {}, approvals: { approvals: 'all' }, 'scope groups': { 'scope-groups': '100' } };

for (const [name, query] of Object.entries(pages)) {
  test(`nothing keeps people out of the ${name}`, async ({ page }) => {
    await page.emulateMedia({ reducedMotion: 'reduce' });
    await developmentPages.open(page, { language: 'en', ...query });
    await expect(page.getByRole('button').first()).toBeVisible();
    await expect(page.getByText(t('errors:partFailed'))).toBeHidden();
    expect(await findBarriers(page)).toEqual([]);
    await page.evaluate(() => window.dispatchEvent(new Event('toggle-dark-mode')));
    expect(await findBarriers(page)).toEqual([]);
  });
}
