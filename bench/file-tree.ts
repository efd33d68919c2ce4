/*
 * Builds the pages, opens one in a browser with 100,000 files and times a series of actions on the
 * tree, then prints the figures and lets the shared limit decide the exit code. The actions run
 * one after another on the same page, so each starts from what the one before has left. Each is
 * also repeated for several rounds, which is why most of them undo their own effect.
 */
import { chromium } from 'playwright-core';
import { developmentPages } from '#e2e/development-pages.ts';
import { build } from '#scripts/building/build.ts';
import { ensureChromium } from '#scripts/lib/chromium.ts';
import { longestFrame, reportFrames } from './measures/longest-frame.ts';

/**
 * The longest that a folder of 100,000 files keeps the page from showing the next frame, in what people do with
 * it all day.
 */

const FILES = 100_000;

await build({ withDevelopmentPages: true });
const browser = await chromium.launch({ executablePath: ensureChromium() });
try {
  const page = await browser.newPage({ viewport: { width: 1440, height: 900 } });
  await developmentPages.open(page, { language: 'ko', files: `${FILES}` });
  const folder = page.getByRole('treeitem').first();
  await folder.waitFor({ timeout: 60_000 });
  await page.locator('[data-ui="document-processing.summary"]').waitFor({ timeout: 60_000 });

  const toggleAll = () =>
    page.evaluate(async () => {
      window.dispatchEvent(new Event('file-tree:toggle-collapse'));
      // Callbacks of the first frame run before it is painted, so only the second tells that the
      // change has been drawn.
      for (let frame = 0; frame < 2; frame += 1) await new Promise(requestAnimationFrame);
    });
  const search = page.getByRole('combobox');
  const results = {
    'read the folder': await longestFrame(browser, async () => {
      await page.getByRole('button', { name: 'Read again' }).click();
      // Reading goes on after the click, and the trace must still be running then.
      await page.waitForTimeout(1500);
    }),
    'unfold and fold everything': await longestFrame(browser, async () => {
      await toggleAll();
      await toggleAll();
    }),
    'unfold and fold a folder among all': await longestFrame(
      browser,
      async () => {
        await folder.press('ArrowLeft');
        await folder.press('ArrowRight');
      },
      toggleAll,
    ),
    scroll: await longestFrame(browser, scrollThrough),
    'go to the end by keyboard': await longestFrame(browser, async () => {
      await folder.press('End');
      await page.keyboard.press('Home');
    }),
    'search by name': await longestFrame(browser, async () => {
      // Emptied first, so that every round types the whole name again, key by key.
      await search.fill('');
      await search.pressSequentially('budget 12');
    }),
  };
  reportFrames(results);

  function scrollThrough(): Promise<void> {
    return page.evaluate(async () => {
      const tree = document.querySelector('[role="tree"]');
      for (let frame = 0; tree && frame < 60; frame += 1) {
        tree.scrollTop += 600;
        await new Promise(requestAnimationFrame);
      }
      // The next round starts from the top again.
      if (tree) tree.scrollTop = 0;
    });
  }
} finally {
  await browser.close();
}
