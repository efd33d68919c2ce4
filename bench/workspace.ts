import type { Locator, Page } from 'playwright-core';
import { openWorkspace } from './measures/open-workspace.ts';
import { pageWork } from './measures/page-work.ts';

/**
 * What the hand feels in the workspace while documents are open: the work that each movement of an edge makes for
 * the page, which must fit into a frame, how far the edge stays behind the pointer, and in which frame after a
 * click on a file its tab is there.
 */

const FRAME_MS = 1000 / 60;
const LIMIT_PX = 4;
const MOVES = 120;

const { page, end } = await openWorkspace();
try {
  await openTwoDocuments(page);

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
  await end();
}

/** A PDF file in each of two panes. */
async function openTwoDocuments(page: Page): Promise<void> {
  await page.getByText('Done 13').waitFor({ timeout: 120_000 });
  await page.getByRole('treeitem', { name: 'Distribution agreement.pdf' }).click();
  await page.getByRole('treeitem', { name: 'Insurance summary.pdf' }).click();
  await page.getByRole('tab', { selected: true }).press('Shift+F10');
  await page.getByRole('menuitem', { name: 'Split Right' }).click();
  await page.locator('[data-workspace-pane="sub"] canvas').waitFor();
  await page.locator('[data-workspace-pane="main"] canvas').first().waitFor();
}

async function drag(page: Page, edge: Locator) {
  const { x = 0, y = 0, width = 0 } = (await edge.boundingBox()) ?? {};
  const centre = x + width / 2;
  await page.mouse.move(centre, y + 400);
  await page.mouse.down();
  const gaps = await edge.evaluateHandle(followPointer);
  const work = await pageWork(page, async () => {
    for (let move = 1; move <= MOVES; move += 1)
      await page.mouse.move(centre + 40 * Math.sin((move / MOVES) * 2 * Math.PI), y + 400);
  });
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
