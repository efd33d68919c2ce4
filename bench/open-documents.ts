import { extname } from 'node:path';
import type { Page } from 'playwright-core';
import { copySamples, openWorkspace } from './measures/open-workspace.ts';
import { untilStill } from './measures/until-still.ts';

/**
 * What stays in the page when documents of every kind were opened and closed again, time after time. The first round
 * brings the viewers; from then on nothing may be added.
 */

const ROUNDS = 2;
/** What the engines of the viewers keep for their next document changes from round to round. */
const LIMIT_GROWTH = 0.25;

const { page, end } = await openWorkspace(copySamples());
try {
  await page.addInitScript(countObjectUrls);
  await page.reload();
  await page.getByText(/^Done \d\d/).waitFor({ timeout: 120_000 });
  const names = await showAllFiles(page);
  const rounds: Record<string, number>[] = [];
  for (let round = 0; round <= ROUNDS; round += 1) {
    for (const name of names) await openAndClose(page, name);
    rounds.push(await whatStays(page));
  }
  console.log(`${names.length} documents a round`);
  console.table(rounds);
  const [first = {}, last = {}] = [rounds[1], rounds.at(-1)];
  const hasGrown = Object.keys(last).some(
    (kind) => (last[kind] ?? 0) > (first[kind] ?? 0) * (1 + LIMIT_GROWTH),
  );
  if (hasGrown) process.exitCode = 1;
} finally {
  await end();
}

/** Answers a document of each kind. */
async function showAllFiles(page: Page): Promise<string[]> {
  // High enough for all of them.
  await page.setViewportSize({ width: 1440, height: 2400 });
  await page.evaluate(() => void window.dispatchEvent(new Event('file-tree:toggle-collapse')));
  const files = page.locator('[role="treeitem"][data-state="COMPLETED"]');
  await files.nth(10).waitFor();
  const names = await files.allTextContents();
  return Object.values(Object.groupBy(names, extname)).flatMap((ofKind = []) => ofKind.slice(0, 1));
}

async function openAndClose(page: Page, name: string): Promise<void> {
  await page.getByRole('treeitem', { name, exact: true }).click();
  await page.getByRole('tab', { name, selected: true }).waitFor();
  await page.evaluate(untilStill);
  await page.getByRole('button', { name: `Close ${name}`, includeHidden: true }).click();
  await page.getByRole('tab', { name }).waitFor({ state: 'detached' });
}

async function whatStays(page: Page): Promise<Record<string, number>> {
  const devTools = await page.context().newCDPSession(page);
  await devTools.send('Performance.enable');
  // Workers end a moment after their document.
  await page.waitForTimeout(2000);
  await devTools.send('HeapProfiler.collectGarbage');
  const { metrics } = await devTools.send('Performance.getMetrics');
  const objectUrls = await page.evaluate(() => window.objectUrls?.size ?? 0);
  const metric = (name: string) => metrics.find((one) => one.name === name)?.value ?? Number.NaN;
  await devTools.detach();
  return {
    'heap MB': Math.round(metric('JSHeapUsedSize') / 1e6),
    nodes: metric('Nodes'),
    listeners: metric('JSEventListeners'),
    frames: metric('Frames'),
    workers: page.workers().length,
    'object URLs': objectUrls,
  };
}

declare global {
  interface Window {
    objectUrls?: Set<string>;
  }
}

/** Runs in the page, before its own scripts. */
function countObjectUrls(): void {
  const objectUrls = new Set<string>();
  window.objectUrls = objectUrls;
  const { createObjectURL, revokeObjectURL } = URL;
  URL.createObjectURL = (object) => {
    const url = createObjectURL.call(URL, object);
    objectUrls.add(url);
    return url;
  };
  URL.revokeObjectURL = (url) => {
    objectUrls.delete(url);
    revokeObjectURL.call(URL, url);
  };
}
