import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, Locator, Page } from 'playwright-core';
import { build } from '#scripts/lib/build.ts';
import { ensureChromium } from '#scripts/lib/chromium.ts';
import { startToFirstWindow } from '#scripts/lib/first-window.ts';
import { projectRoot } from '#scripts/lib/project.ts';
import { startTestService } from '#service/testing/start-service.ts';

/**
 * What the hand feels at the edges and tabs of the workspace: the time from its movement to the painted frame,
 * beside that of a pointer that only moves, and how far an edge stays behind the pointer.
 */

const LIMIT_TIMES = 2;
const LIMIT_MS = 50;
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
    'only move': await drag(page, edges.nth(1), { pressed: false }),
    'drag the sidebar': await drag(page, edges.nth(0)),
    'drag the divider': await drag(page, edges.nth(1)),
    'drag the chat': await drag(page, edges.nth(2)),
    'choose a tab': await chooseTabs(page),
  };
  console.table(results);
  const medianLimit = LIMIT_TIMES * results['only move']['median ms'];
  const { 'only move': _, ...measured } = results;
  const isSlow = Object.values(measured).some(
    (times) =>
      times['median ms'] > medianLimit || times['longest ms'] > LIMIT_MS || times['px behind'] > LIMIT_PX,
  );
  if (isSlow) process.exitCode = 1;
} finally {
  await application.stop();
  await service.stop();
  rmSync(folder, { recursive: true, force: true });
}

/** Two panes with documents, as if their user had left them so. */
async function openWorkspace(browser: Browser): Promise<Page> {
  const [signInPage] = browser.contexts().flatMap((context) => context.pages());
  if (!signInPage) throw new Error('The application shows no window');
  await signInPage.evaluate((account) => window.torvan.auth.login(account), service.account);
  const opened = signInPage.context().waitForEvent('page');
  await signInPage.evaluate(() => void window.torvan.auth.onLoginSuccess());
  const page = await opened;
  await page.getByText(service.account.email).waitFor();

  const names = ['2025-06-04 Launch meeting.md', 'Server room runbook.md', 'Coffee machine guide.txt'];
  const pane = (...panelIds: string[]) => ({ panelIds, activePanelId: panelIds[0] });
  const workspace = {
    columns: { isSidebarOpen: true, sidebarWidth: 248, isChatOpen: true, chatWidth: 400 },
    panels: names.map((name) => ({ id: name, type: 'file', label: name, filePath: name })),
    main: pane(...names.slice(0, 2)),
    sub: pane(...names.slice(2)),
    focusedPane: 'main',
  };
  const entry = [`workspace:${documents}`, JSON.stringify(workspace)] as const;
  await page.evaluate(([key, value]) => localStorage.setItem(key, value), entry);
  await page.goto(`${page.url()}?projectPath=${encodeURIComponent(documents)}`);
  await page.getByRole('tab', { name: names.at(-1) }).waitFor();
  return page;
}

async function drag(page: Page, edge: Locator, { pressed = true } = {}) {
  const { x = 0, y = 0, width = 0 } = (await edge.boundingBox()) ?? {};
  const centre = x + width / 2;
  await page.mouse.move(centre, y + 400);
  if (pressed) await page.mouse.down();
  const times = await timesOf(page, 'mousemove', pressed ? edge : undefined, async () => {
    for (let move = 1; move <= MOVES; move += 1)
      await page.mouse.move(centre + 40 * Math.sin((move / MOVES) * 2 * Math.PI), y + 400);
  });
  await page.mouse.up();
  return times;
}

function chooseTabs(page: Page) {
  return timesOf(page, 'click', undefined, async () => {
    for (let click = 0; click < 20; click += 1)
      await page
        .getByRole('tab')
        .nth(click % 2)
        .click();
  });
}

/** From each event until the page has painted the frame that answers it. */
async function timesOf(
  page: Page,
  eventType: 'mousemove' | 'click',
  edge: Locator | undefined,
  act: () => Promise<void>,
) {
  const followed = (await edge?.elementHandle()) ?? null;
  const recording = await page.evaluateHandle(
    ([type, element]) => {
      const times: number[] = [];
      const gaps: number[] = [0];
      const listeners = new AbortController();
      const measure = ({ timeStamp, clientX }: MouseEvent) =>
        requestAnimationFrame(() => {
          const { left, width } = element?.getBoundingClientRect() ?? { left: clientX, width: 0 };
          gaps.push(Math.abs(left + width / 2 - clientX));
          const { port1, port2 } = new MessageChannel();
          port1.onmessage = () => times.push(performance.now() - timeStamp);
          port2.postMessage(null);
        });
      window.addEventListener(type, measure, { capture: true, signal: listeners.signal });
      return { times, gaps, stop: () => listeners.abort() };
    },
    [eventType, followed] as const,
  );
  await act();
  const { times, gaps } = await recording.evaluate(async ({ stop, ...recorded }) => {
    stop();
    await new Promise((resolve) => setTimeout(resolve, 100));
    return { times: recorded.times, gaps: recorded.gaps };
  });
  const sorted = times.toSorted((a, b) => a - b);
  const round = (value = Number.NaN) => Math.round(value * 10) / 10;
  return {
    'median ms': round(sorted[sorted.length >> 1]),
    'longest ms': round(sorted.at(-1)),
    'px behind': round(Math.max(...gaps)),
  };
}
