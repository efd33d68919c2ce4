import { chromium } from 'playwright-core';
import { developmentPages } from '#e2e/development-pages.ts';
import { build } from '#scripts/building/build.ts';
import { ensureChromium } from '#scripts/lib/chromium.ts';
import { longestFrame, reportFrames } from './measures/longest-frame.ts';

/** The longest that choosing among 10,000 folders with 100,000 files keeps the page from showing the next frame. */

const FOLDERS = 10_000;

await build({ withDevelopmentPages: true });
const browser = await chromium.launch({ executablePath: ensureChromium() });
try {
  const page = await browser.newPage({ viewport: { width: 1440, height: 900 } });
  let year = 2015;
  await page.route('**/documents/search', (route, request) =>
    route.fulfill({
      headers: {
        'access-control-allow-origin': request.headers().origin ?? '',
        'access-control-allow-credentials': 'true',
      },
      json: { md5_hashes: [], words: [[`${year}`], ['계약서', '계약']], unread: 0 },
    }),
  );
  await developmentPages.open(page, { language: 'en', 'scope-groups': `${FOLDERS}` });
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  const box = page.getByRole('checkbox');

  const open = async () => {
    await press('Add Group');
    await box.nth(1).waitFor();
  };
  const results = {
    'open and close': await longestFrame(browser, async () => {
      await open();
      await page.keyboard.press('Escape');
    }),
    'unfold and fold everything': await longestFrame(
      browser,
      async () => {
        await press('Expand all');
        await press('Collapse all');
      },
      open,
    ),
    'tick and free the whole project': await longestFrame(
      browser,
      async () => {
        await box.first().check();
        await box.first().uncheck();
      },
      () => press('Expand all'),
    ),
    'recommend folders': await longestFrame(browser, async () => {
      year += 1;
      await page.getByRole('textbox').last().fill(`Contracts of ${year}`);
      await press('Recommend folders');
      await page.getByRole('checkbox', { name: new RegExp(`${year} 계약|계약 ${year}`) }).waitFor();
    }),
    'tick and free a folder': await longestFrame(browser, async () => {
      await box.nth(3).check();
      await box.nth(3).uncheck();
    }),
  };
  reportFrames(results);
} finally {
  await browser.close();
}
