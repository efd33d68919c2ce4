import { chromium } from 'playwright-core';
import { findChromium } from '#chromium-shell/browser/find-chromium.ts';
import { developmentPages } from '#e2e/development-pages.ts';
import { build } from '#scripts/building/build.ts';
import { ensureChromium } from '#scripts/lib/chromium.ts';
import { longestTask } from './measures/longest-task.ts';
import { median } from './measures/median.ts';

/**
 * How long the page stands still while a table of 300,000 rows opens. Beside it stands one of ten rows, for which the
 * grid itself has to start just the same.
 */

const ROWS = 300_000;
const ROUNDS = 3;
/** What the rows may add before people notice. */
const LIMIT_MS = 50;

ensureChromium();
await build({ withDevelopmentPages: true });
const browser = await chromium.launch({ executablePath: findChromium() });
try {
  const small: number[] = [];
  const large: number[] = [];
  for (let round = 0; round < ROUNDS; round += 1) {
    small.push(await open(10));
    large.push(await open(ROWS));
  }
  const [atBest, measured] = [Math.round(median(small)), Math.round(median(large))];
  console.table({ 'longest task ms': { measured, 'at best': atBest, limit: atBest + LIMIT_MS } });
  if (measured > atBest + LIMIT_MS) process.exitCode = 1;
} finally {
  await browser.close();
}

async function open(rows: number): Promise<number> {
  const page = await browser.newPage();
  const file = `${rows}.csv`;
  const table = Array.from({ length: rows }, (_, i) => `${i},Name ${i % 977},City ${i % 25},${i / 8},Note`);
  const longest = await longestTask(browser, async () => {
    await developmentPages.open(page, { workbooks: 'one', file }, { [file]: table.join('\n') });
    await page.getByRole('status').filter({ hasText: 'Sheet1' }).waitFor({ state: 'attached' });
    // The first drawing belongs to it.
    await page.evaluate(() => new Promise((resolve) => requestIdleCallback(resolve)));
  });
  await page.close();
  return longest;
}
