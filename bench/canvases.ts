import { longestTask } from './measures/longest-task.ts';
import { openWorkspace } from './measures/open-workspace.ts';
import { pageWork } from './measures/page-work.ts';

/**
 * A canvas of 300 pages: opening it, a key in it beside one in the browser's own editor with the same text, comparing
 * two versions of it.
 */

const PAGES = 300;
const FRAME_MS = 16;

const { page, browser, end } = await openWorkspace();
try {
  await page.getByText('Done 13').waitFor({ timeout: 120_000 });
  await page.evaluate(serveLongCanvas, PAGES);
  await page.getByRole('navigation').getByRole('button', { name: 'Chat' }).click();
  await page.keyboard.press('Escape');
  const list = page.getByRole('region', { name: 'Canvas' });
  await list.getByRole('button', { name: 'Canvas' }).click();

  const text = page.locator('[data-ui="canvas-editor.page"]').getByText(/^Paragraph 1 says/);
  const open = await pageWork(page, async () => {
    await list.getByRole('button', { name: /^Long/ }).click();
    await text.waitFor({ timeout: 120_000 });
  });
  await text.click();
  await page.keyboard.type('Once before it counts. ');
  const key = await longestTask(browser, () => page.keyboard.type('The quick brown fox.', { delay: 30 }));

  await page.evaluate(showBareEditor);
  await page.getByLabel('Bare editor').click({ position: { x: 200, y: 100 } });
  await page.keyboard.type('Once before it counts. ');
  const bareKey = await longestTask(browser, () => page.keyboard.type('The quick brown fox.', { delay: 30 }));
  await page.evaluate(() => document.querySelector('[aria-label="Bare editor"]')?.remove());

  await page.getByRole('button', { name: 'Version History' }).click();
  await page.getByRole('radio', { name: 'Changes' }).click();
  await page.getByRole('button', { name: /^v1/ }).click();
  await page.getByText('no previous version').waitFor({ timeout: 120_000 });
  const comparison = await longestTask(browser, async () => {
    await page.getByRole('button', { name: /^v2/ }).click();
    // Whoever looks for a text looks through all of the page, and that would count as well.
    await page.locator('[data-ui="canvas-diff-viewer.summary"]').waitFor({ timeout: 120_000 });
  });

  const rows = [
    ['open', open, 1000],
    ['longest task of a key', key, Math.max(FRAME_MS, 1.5 * bareKey)],
    ['longest task of a comparison', comparison, 50],
  ] as const;
  console.table(
    Object.fromEntries(
      rows.map(([name, ms, limit]) => [name, { ms: Math.round(ms), 'limit ms': Math.round(limit) }]),
    ),
  );
  if (rows.some(([, ms, limit]) => ms > limit)) process.exitCode = 1;
} finally {
  await end();
}

/** Runs in the page. */
function showBareEditor(): void {
  const editor = document.createElement('div');
  editor.contentEditable = 'true';
  editor.setAttribute('aria-label', 'Bare editor');
  editor.style.cssText = 'position: fixed; inset: 0; z-index: 9999; overflow: auto; background: white;';
  editor.innerHTML = document.querySelector('[data-ui="canvas-editor.page"] .ProseMirror')?.innerHTML ?? '';
  document.body.append(editor);
}

/** Runs in the page, in place of the service. */
function serveLongCanvas(pages: number): void {
  const updated_at = new Date().toISOString();
  const write = (isChanged: boolean) =>
    Array.from({ length: pages * 10 }, (_, index) => {
      const nid = `data-nid="${index + 1}"`;
      const text = isChanged && index % 100 === 55 ? 'now says something else' : 'says what it says';
      if (index % 10 === 0) return `<h2 ${nid}>Page ${index / 10 + 1}</h2>`;
      return `<p ${nid}>Paragraph ${index} ${text}. ${'It goes on for a while, as they do. '.repeat(6)}</p>`;
    }).join('');
  const contents = [write(false), write(true)];
  const canvas = {
    canvas_id: 7,
    conversation_id: 1,
    title: 'Long',
    revision: 1,
    current_version: 2,
    updated_at,
  };
  const versionOf = (version: number) => ({
    version,
    source: 'user',
    created_at: updated_at,
    previous_version: version > 1 ? version - 1 : null,
    char_count: 1,
    title: 'Long',
  });
  const fetchFromService = window.fetch;
  window.fetch = async (input, init) => {
    const path = new URL(String(input)).pathname;
    if (path === '/core/conversations') {
      const canvases = [{ canvas_id: 7, title: 'Long', updated_at }];
      return Response.json({ conversations: [{ id: 1, title: 'Long', updated_at, canvases }] });
    }
    if (path === '/core/conversations/1') return Response.json({ id: 1, title: 'Long', messages: [] });
    const version = /canvases\/7\/versions\/(\d)$/.exec(path)?.[1];
    if (version) {
      return Response.json({ ...versionOf(Number(version)), content: contents[Number(version) - 1] });
    }
    if (path.endsWith('/canvases/7/versions')) {
      if (init?.method === 'POST') return Response.json({ version: 2 });
      return Response.json({ versions: [versionOf(2), versionOf(1)], current_version: 2 });
    }
    if (path.endsWith('/canvases/7')) {
      if (init?.method !== 'PUT') return Response.json({ ...canvas, content: contents[1] });
      const { content } = JSON.parse(String(init.body));
      canvas.revision += 1;
      return Response.json({ ...canvas, stamped_html: content });
    }
    return fetchFromService(input, init);
  };
}
