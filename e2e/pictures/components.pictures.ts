/*
 * Takes pictures of parts of the application on development pages. All scenes but the first pass a
 * query key, such as viewers, approvals or artifacts, that picks what the page shows. A scene sets
 * the size of its viewport, opens the page, then waits for late content or works the controls
 * before it takes named pictures. The last scene also answers requests of the page itself, from
 * tables built here and from sample files.
 */
import type { Locator } from '@playwright/test';
import { readSampleFiles } from '#service/testing/sample-files.ts';
import { developmentScene as scene } from './development-scene.ts';
import { expect } from './studio.ts';

scene('the shared components', async ({ page, developmentPages, language, take }) => {
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  // High enough for all of them: notes go when their page scrolls.
  await page.setViewportSize({ width: 1000, height: 2000 });
  await developmentPages.open(page, { language });
  await expect(page.getByRole('heading').first()).toBeVisible();
  await take(page, 'all');

  for (const name of ['note', 'card']) {
    const button = page.getByRole('button', { name, exact: true });
    // Focus alone has to bring up the tooltip, without a pointer. The button gets aria-describedby
    // with it, so waiting for that attribute keeps the picture from being taken too early.
    await button.focus();
    await expect(button).toHaveAttribute('aria-describedby');
    await take(page, `tooltip-${name}`);
  }
  await press('panel');
  await take(page, 'popover');
  await page.keyboard.press('Escape');

  await press('confirm');
  await take(page, 'dialog-confirm');
  // The confirm dialog is still open here, so both pictures show the same dialog, first in its own
  // colours and then in forced ones. Passing null ends the emulation; without that the form and
  // the toasts would be drawn in forced colours too.
  await page.emulateMedia({ forcedColors: 'active' });
  await take(page, 'system-colours');
  await page.emulateMedia({ forcedColors: null });
  await page.keyboard.press('Escape');
  await press('form');
  await take(page, 'dialog-form');
  await page.keyboard.press('Escape');

  // Pressed one after another without a picture in between, so that the three notes stand together
  // in one.
  for (const name of ['success', 'error', 'loading']) await press(name);
  await take(page, 'toasts');
});

scene('the document viewers', async ({ page, developmentPages, language, take }) => {
  await page.setViewportSize({ width: 1440, height: 1124 });
  await developmentPages.open(page, { language, viewers: 'all' });
  // Reading the picture takes the longest.
  await expect(page.locator('figure mark')).toBeVisible();
  await take(page, 'viewers');
});

scene('what tools ask for', async ({ page, developmentPages, language, take }) => {
  await page.setViewportSize({ width: 1186, height: 800 });
  await developmentPages.open(page, { language, approvals: 'all' });
  await page.locator('summary').click();
  await take(page, 'approvals');
});

scene('what the agent did', async ({ page, developmentPages, language, t, take }) => {
  await page.setViewportSize({ width: 1202, height: 1000 });
  await developmentPages.open(page, { language, activity: '' });
  // The cast tells the compiler that there are two locators, which map cannot promise: the first
  // column becomes steps, the second calls.
  const [steps, calls] = [0, 1].map((column) => page.locator('main > div').nth(column)) as [Locator, Locator];
  const open = t('chat:activity.response.open');
  // Clicks the first button that is still folded. The locator is looked up at the click, so a
  // second call on the same column would open the next folded one.
  const heading = (column: Locator) => column.getByRole('button', { expanded: false }).first().click();
  await heading(steps);
  await steps.getByRole('button', { name: 'Find the complaint' }).click();
  // Matches by numbers instead of words, so it holds in each language: the name needs a 3 and
  // somewhere after it a 1. Asking for expanded: false passes over groups that are already open.
  await steps
    .getByRole('button', { name: /3.*1.*/, expanded: false })
    .first()
    .click();
  await steps.getByText('drip tray', { exact: true }).hover();
  await steps.getByRole('button', { name: open }).first().click();
  await heading(calls);
  await calls.getByRole('button', { name: 'Find the complaint' }).click();
  for (const name of ['2025-05-12 Supplier call.txt', 'UK price list 2025.xlsx']) {
    const row = calls.locator('[data-ui="chat.activity.call"]', { hasText: name });
    await row.hover();
    await row.getByRole('button', { name: open }).click();
  }
  await take(page, 'activity');
});

scene('what an answer says about itself', async ({ page, developmentPages, language, take }) => {
  await page.setViewportSize({ width: 1202, height: 480 });
  await developmentPages.open(page, { language, answers: '' });
  await expect(page.getByRole('alert').last()).toBeVisible();
  await take(page, 'answers');
});

scene('workbooks side by side', async ({ page, developmentPages, language, take }) => {
  await page.setViewportSize({ width: 1440, height: 560 });
  await developmentPages.open(page, { language, workbooks: 'all' });
  // The picture waits until the status of the CSV names this number, which comes later than the
  // frame around the table.
  await expect(page.locator('[data-file$=".csv"]').getByRole('status')).toContainText('1204');
  await take(page, 'workbooks');

  // The click puts the focus into the grid, so that Control+f reaches its own search. The search
  // field is then found by having the focus, which needs no translated label.
  await page.locator('[data-file$=".csv"] canvas >> visible=true').click();
  await page.keyboard.press('Control+f');
  await page.locator('input:focus').fill('GW-350');
  await expect(page.getByRole('dialog')).toContainText('/');
  await take(page, 'workbooks-find');
});

scene('the files that an answer made', async ({ page, developmentPages, language, take }) => {
  const samples = new Map(readSampleFiles().map(({ path, content }) => [path, content]));
  // Forty rows that differ by their index. For i = 5 the row is DW-25005, GW-200, 1 (5 % 4) and
  // 2445000 (5 * 489,000).
  const rows = Array.from({ length: 40 }, (_, i) => [
    `DW-${25_000 + i}`,
    'GW-200',
    `${i % 4}`,
    `${i * 489_000}`,
  ]);
  // Answers by file name. The addresses under /made/ lead back into the route below, which serves
  // the table or the sample file behind them.
  const previews: Record<string, object> = {
    'orders.csv': { status: 'ready', kind: 'table', table_url: '/made/table' },
    'prices.xlsx': { status: 'ready', kind: 'excel', excel_url: '/made/가격/2025 소비자 가격표.xlsx' },
    'letter.md': {
      kind: 'text',
      text_format: 'markdown',
      text_content: '# GW-200\n\n489,000',
      truncated: true,
    },
    'terms.pdf': { kind: 'pdf', pdf_url: '/made/계약/정수기 렌탈 약관.pdf', truncated: true, page_count: 2 },
    'slow.docx': { status: 'processing', kind: 'pdf' },
    'broken.docx': { status: 'failed', kind: 'pdf' },
  };
  await page.setViewportSize({ width: 1440, height: 1120 });
  // Set up before the page opens, because its first requests would otherwise get past the route.
  await page.route(/\/(artifact-previews|made)\//, async (route, request) => {
    // A browser refuses a wildcard origin for requests with credentials, so the origin is named
    // exactly. It is read inside the handler, as the page has no address of its own until it has
    // been opened.
    const headers = {
      'access-control-allow-origin': new URL(page.url()).origin,
      'access-control-allow-credentials': 'true',
      'access-control-allow-headers': 'content-type',
    };
    // The address arrives percent-encoded while the samples are keyed by plain paths, so it is
    // decoded first. Then /made/계약/정수기 렌탈 약관.pdf becomes the key 계약/정수기 렌탈 약관.pdf.
    const path = decodeURIComponent(new URL(request.url()).pathname);
    const file = samples.get(path.replace(/^.*\/made\//, ''));
    // The tail has to agree with the total: three rows from 4999 on are 4999, 5000 and 5001, the
    // last one.
    const table = { rows, tail: rows.slice(-3), tail_start_row: 4999, rows_total: 5001, columns_total: 4 };
    const json = path.endsWith('/table') ? table : previews[path.replace(/^.*\//, '')];
    // A sample file wins and goes out as it is. Otherwise the answer is JSON: the table, the
    // preview of that name, or an empty object when there is neither.
    await route.fulfill(file ? { headers, body: file } : { headers, json: json ?? {} });
  });
  await developmentPages.open(page, { language, artifacts: 'all' });
  await expect(page.locator('[data-file="prices.xlsx"]').getByRole('tab')).toHaveCount(3);
  await expect(page.locator('[data-file="terms.pdf"] canvas')).toBeVisible();
  await take(page, 'artifacts');
});
