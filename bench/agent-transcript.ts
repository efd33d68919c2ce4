import { chromium } from 'playwright-core';
import { findChromium } from '#chromium-shell/browser/find-chromium.ts';
import { developmentPages } from '#e2e/development-pages.ts';
import { build } from '#scripts/building/build.ts';
import { ensureChromium } from '#scripts/lib/chromium.ts';
import { longestTask } from './measures/longest-task.ts';
import { median } from './measures/median.ts';

/**
 * How long the page stands still while the coding agent answers in a session of 5,000 entries, and while that opens.
 * Beside it stands a session of a few, whose last words have to be drawn just the same.
 */

const ENTRIES = 5000;
const FEW = 20;
const ROUNDS = 3;
/** What the other entries may add before people notice. */
const LIMIT_MS = 16;
const OPENING_LIMIT_MS = 50;

ensureChromium();
await build({ withDevelopmentPages: true });
const browser = await chromium.launch({ executablePath: findChromium() });
try {
  const few: Measured[] = [];
  const many: Measured[] = [];
  for (let round = 0; round < ROUNDS; round += 1) {
    few.push(await measure(FEW));
    many.push(await measure(ENTRIES));
  }
  const table = {
    answering: row('answering', LIMIT_MS),
    opening: row('opening', OPENING_LIMIT_MS),
  };
  console.table(table);
  if (Object.values(table).some(({ measured, limit }) => measured > limit)) process.exitCode = 1;

  function row(part: keyof Measured, mayAdd: number) {
    const [atBest, measured] = [few, many].map((rounds) =>
      Math.round(median(rounds.map((round) => round[part]))),
    );
    return { measured: measured ?? 0, 'at best': atBest ?? 0, limit: (atBest ?? 0) + mayAdd };
  }
} finally {
  await browser.close();
}

interface Measured {
  opening: number;
  answering: number;
}

/** The longest tasks in milliseconds. */
async function measure(entries: number): Promise<Measured> {
  const page = await browser.newPage();
  // A search of the whole page would take longer than what is measured.
  const untilStatus = (status: string) =>
    page.waitForFunction(
      (wanted) => document.querySelector<HTMLElement>('[data-ui="code.root"]')?.dataset.status === wanted,
      status,
    );
  const opening = await longestTask(browser, async () => {
    await developmentPages.open(page, { language: 'en', agent: 'long', entries: `${entries}` });
    // The oldest entry comes last.
    await page.waitForFunction(
      () =>
        document.querySelector('[data-ui="code.transcript"] [data-ui="code.message.user"]')?.textContent ===
        'Question 0',
    );
  });
  const answering = await longestTask(browser, async () => {
    await page.locator('[data-ui="code.composer"]').fill('Go on');
    await page.keyboard.press('Enter');
    await untilStatus('running');
    await untilStatus('ready');
  });
  await page.close();
  return { opening, answering };
}
