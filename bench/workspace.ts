import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, CDPSession, Locator, Page } from 'playwright-core';
import { build } from '#scripts/lib/build.ts';
import { ensureChromium } from '#scripts/lib/chromium.ts';
import { startToFirstWindow } from '#scripts/lib/first-window.ts';
import { projectRoot } from '#scripts/lib/project.ts';
import { startTestService } from '#service/testing/start-service.ts';

/**
 * What the hand feels in the workspace while documents are open: the work that each movement of an edge makes for
 * the page, which must fit into a frame, how far the edge stays behind the pointer, and in which frame after a
 * click on a file its tab is there.
 */

const FRAME_MS = 1000 / 60;
const LIMIT_PX = 4;
const MOVES = 120;

ensureChromium();
await build();
const folder = mkdtempSync(join(tmpdir(), 'torvan-workspace-bench-'));
const documents = join(folder, 'documents');
cpSync(join(projectRoot, 'service/samples/UK office'), documents, { recursive: true });
const service = await startTestService();
const application = await startToFirstWindow(
  {
    userData: join(folder, 'application'),
    settings: { apiBaseUrl: service.address, autoUpdateEnabled: false },
    env: { TORVAN_HEADLESS: '1' },
  },
  AbortSignal.timeout(30_000),
);
try {
  const page = await openWorkspace(application.browser);

  const edges = page.getByRole('separator');
  const results = {
    'drag the sidebar': await drag(page, edges.nth(0)),
    'drag the divider': await drag(page, edges.nth(1)),
    'drag the chat': await drag(page, edges.nth(2)),
  };
  console.table(results);
  const frames = await framesToTab(page, 'GW-200 UK user manual.pdf');
  console.log(`A chosen file has its tab in frame ${frames}.`);
  const isSlow = Object.values(results).some(
    (result) => result['ms a move'] > FRAME_MS || result['px behind'] > LIMIT_PX,
  );
  if (isSlow || frames > 1) process.exitCode = 1;
} finally {
  await application.stop();
  await service.stop();
  rmSync(folder, { recursive: true, force: true });
}

/** With a PDF file in each of two panes. */
async function openWorkspace(browser: Browser): Promise<Page> {
  const [signInPage] = browser.contexts().flatMap((context) => context.pages());
  if (!signInPage) throw new Error('The application shows no window');
  await signInPage.evaluate((account) => window.torvan.auth.login(account), service.account);
  const opened = signInPage.context().waitForEvent('page');
  await signInPage.evaluate(() => void window.torvan.auth.onLoginSuccess());
  const page = await opened;
  await page.getByText(service.account.email).waitFor();
  await page.evaluate(() => localStorage.setItem('onboarded', 'true'));
  await page.goto(`${page.url()}?projectPath=${encodeURIComponent(documents)}`);

  await page.getByText('Done 13').waitFor({ timeout: 120_000 });
  await page.getByRole('treeitem', { name: 'Distribution agreement.pdf' }).click();
  await page.getByRole('treeitem', { name: 'Insurance summary.pdf' }).click();
  await page.getByRole('tab', { selected: true }).press('Shift+F10');
  await page.getByRole('menuitem', { name: 'Split Right' }).click();
  await page.locator('[data-workspace-pane="sub"] canvas').waitFor();
  await page.locator('[data-workspace-pane="main"] canvas').first().waitFor();
  return page;
}

async function drag(page: Page, edge: Locator) {
  const { x = 0, y = 0, width = 0 } = (await edge.boundingBox()) ?? {};
  const centre = x + width / 2;
  await page.mouse.move(centre, y + 400);
  await page.mouse.down();
  const gaps = await edge.evaluateHandle(followPointer);
  const devTools = await page.context().newCDPSession(page);
  // What others do on the machine meanwhile does not count.
  await devTools.send('Performance.enable', { timeDomain: 'threadTicks' });
  const before = await workOf(devTools);
  for (let move = 1; move <= MOVES; move += 1)
    await page.mouse.move(centre + 40 * Math.sin((move / MOVES) * 2 * Math.PI), y + 400);
  const work = (await workOf(devTools)) - before;
  await page.mouse.up();
  const round = (value: number) => Math.round(value * 10) / 10;
  return { 'ms a move': round(work / MOVES), 'px behind': round(Math.max(...(await gaps.jsonValue()))) };
}

function framesToTab(page: Page, name: string): Promise<number> {
  return page.getByRole('treeitem', { name }).evaluate(async (row: HTMLElement, fileName) => {
    const isThere = () => document.querySelector(`[role="tab"][aria-selected="true"][title="${fileName}"]`);
    row.click();
    let frames = 0;
    do {
      await new Promise(requestAnimationFrame);
      frames += 1;
    } while (!isThere());
    return frames;
  }, name);
}

/** Writes down how far the edge is from the pointer in each frame. */
function followPointer(edge: Element): number[] {
  const gaps: number[] = [];
  const measure = ({ clientX }: MouseEvent) =>
    requestAnimationFrame(() => {
      const { left, width } = edge.getBoundingClientRect();
      gaps.push(Math.abs(left + width / 2 - clientX));
    });
  window.addEventListener('mousemove', measure, { capture: true });
  window.addEventListener('mouseup', () => window.removeEventListener('mousemove', measure, true));
  return gaps;
}

async function workOf(devTools: CDPSession): Promise<number> {
  const { metrics } = await devTools.send('Performance.getMetrics');
  return 1000 * (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN);
}
