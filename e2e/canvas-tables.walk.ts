import { test as base, type Locator, type Page } from '@playwright/test';
import { developmentPages } from './development-pages.ts';
import { expect } from './fixtures.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');

const plan = `
  <p>Who does what</p>
  <table data-canvas-col-widths="4000,2000,2000,2000">
    <tr><th>Task</th><th>Owner</th><th>Due</th><th>Cost</th></tr>
    <tr><td>Certificate</td><td>Priya</td><td>20 June</td><td>4,200</td></tr>
    <tr><td colspan="2">Boxes</td><td>29 August</td><td>2,950</td></tr>
  </table>`;

const test = base.extend<{ tables: Page }>({
  tables: async ({ page }, use) => {
    await developmentPages.open(page, { language: 'en', tables: plan });
    await page.getByText('Priya').click();
    await use(page);
  },
});

const linesOf = (page: Page) =>
  page
    .locator('tr')
    .evaluateAll((rows) =>
      rows.map((row) => Array.from(row.children, (cell) => cell.textContent).join(' | ')),
    );

/** Drags the handle of the selected cell's column or row to another cell. */
async function dragTo(page: Page, name: string, selected: string, target: string): Promise<void> {
  const placeOf = async (locator: Locator) => {
    const { x, y } = (await locator.boundingBox()) ?? { x: 0, y: 0 };
    return { x, y };
  };
  const cell = (text: string) => placeOf(page.getByText(text, { exact: true }));
  // It follows the selection a frame later.
  const axis = name === t('common:canvas.table.selectRow') ? 'y' : 'x';
  await expect
    .poll(async () => Math.abs((await placeOf(button(page, name)))[axis] - (await cell(selected))[axis]))
    .toBeLessThan(16);
  const [from, to] = [await placeOf(button(page, name)), await cell(target)];
  await page.mouse.move(from.x + 4, from.y + 4);
  await page.mouse.down();
  await page.mouse.move(to.x + 4, to.y + 4, { steps: 5 });
}

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

test('a column is resized by its edge: Escape gives it back, a release is one step to undo', async ({
  tables: page,
}) => {
  const widths = () =>
    page
      .locator('col')
      .evaluateAll((columns) => columns.map((column) => Math.round(column.getBoundingClientRect().width)));
  const before = await widths();
  const handles = button(page, t('common:canvas.table.resizeColumn'));
  // The merged cell of the last row reaches over the first edge.
  await expect(handles).toHaveCount(3);
  const handle = await handles.first().boundingBox();
  if (!handle) throw new Error('No handle');
  const [x, y] = [handle.x + handle.width / 2, handle.y + 10];
  const drag = async () => {
    await page.mouse.move(x, y);
    await page.mouse.down();
    await page.mouse.move(x - 30, y, { steps: 3 });
    await page.mouse.move(x - 60, y);
  };
  const [task = 0, owner = 0, ...others] = before;

  await drag();
  expect(await widths()).toEqual([task - 60, owner + 60, ...others]);
  await page.keyboard.press('Escape');
  expect(await widths()).toEqual(before);
  await page.mouse.up();
  expect(await widths()).toEqual(before);

  await drag();
  await page.mouse.up();
  await page.getByText('Who does what').click();
  await expect(handles).toHaveCount(0);
  expect(await widths()).toEqual([task - 60, owner + 60, ...others]);
  await page.keyboard.press('Control+z');
  expect(await widths()).toEqual(before);
});

test('columns and rows are moved by their handles; a click on these only selects', async ({
  tables: page,
}) => {
  const before = await linesOf(page);
  const [column, row] = [t('common:canvas.table.selectColumn'), t('common:canvas.table.selectRow')];
  await page.getByText('20 June').click();
  await dragTo(page, column, '20 June', '4,200');
  await page.mouse.up();
  await expect
    .poll(() => linesOf(page))
    .toEqual([
      'Task | Owner | Cost | Due',
      'Certificate | Priya | 4,200 | 20 June',
      'Boxes | 2,950 | 29 August',
    ]);
  await expect(page.locator('.selectedCell')).toHaveText(['Due', '20 June', '29 August']);

  await page.getByText('Boxes').click();
  await dragTo(page, row, 'Boxes', 'Task');
  await page.mouse.up();
  await expect(page.locator('th')).toHaveText(['Boxes', '2,950', '29 August']);

  await dragTo(page, row, 'Boxes', 'Priya');
  await page.keyboard.press('Escape');
  await page.mouse.up();
  await expect(page.locator('th')).toHaveText(['Boxes', '2,950', '29 August']);
  await page.keyboard.press('Control+z');
  await page.keyboard.press('Control+z');
  await expect.poll(() => linesOf(page)).toEqual(before);

  await page.getByText('Priya').click();
  await button(page, row).click();
  await expect(page.locator('.selectedCell')).toHaveText(['Certificate', 'Priya', '20 June', '4,200']);
});

test('a column that is dropped over its own handle stays selected', async ({ page }) => {
  const tables = '<table data-canvas-col-widths="1000,9000"><tr><td>narrow</td><td>wide</td></tr></table>';
  await developmentPages.open(page, { language: 'en', tables });
  await page.getByText('wide').click();
  const handle = await button(page, t('common:canvas.table.selectColumn')).boundingBox();
  if (!handle) throw new Error('No handle');
  await page.mouse.move(handle.x + 4, handle.y + 4);
  await page.mouse.down();
  await page.mouse.move(handle.x + 12, handle.y + 4);
  await page.mouse.up();
  await expect(page.locator('th')).toHaveText(['wide', 'narrow']);
  await expect(page.locator('.selectedCell')).toHaveText(['wide']);
});

test('keys lead from cell to cell, add rows, and select more and more', async ({ tables: page }) => {
  await page.getByText('2,950').click();
  await page.keyboard.press('Tab');
  await page.keyboard.type('--- ');
  await page.keyboard.press('Tab');
  await page.keyboard.type('# Kim');
  await page.keyboard.press('Shift+Tab');
  await page.keyboard.type('Labels');
  expect((await linesOf(page)).at(-1)).toBe('Labels | # Kim |  | ');
  await page.keyboard.press('Control+a');
  await expect(page.locator('.selectedCell')).toHaveText(['Labels']);
  await page.keyboard.press('Control+a');
  await expect(page.locator('.selectedCell')).toHaveCount(15);
  await page.keyboard.press('Delete');
  await expect(page.locator('table')).toHaveCount(0);
  await expect(button(page, t('common:canvas.table.deleteRow'))).toHaveCount(0);
  await page.keyboard.press('Control+z');
  await expect(page.getByText('Boxes')).toBeVisible();
});

test('a table of 200 columns can be read, written in and changed', async ({ page }) => {
  const row = (tag: string) =>
    `<tr>${Array.from({ length: 200 }, (_, index) => `<${tag}>${tag}${index}</${tag}>`).join('')}</tr>`;
  await developmentPages.open(page, {
    language: 'en',
    tables: `<table>${row('th')}${row('td').repeat(20)}</table>`,
  });
  await page.getByText('td120', { exact: true }).first().click();
  await page.keyboard.type('x');
  await button(page, t('common:canvas.table.deleteColumn')).click();
  await expect(page.locator('th')).toHaveCount(199);
});

test('cells are merged, lined and coloured from their menu, which belongs to them alone', async ({
  tables: page,
}) => {
  const before = await linesOf(page);
  const press = (key: 'cellMenu' | 'mergeCells' | 'splitCell' | 'alignCell' | 'borderCell' | 'borderAll') =>
    button(page, t(`common:canvas.table.${key}`)).click();
  await page.getByText('Certificate').dragTo(page.getByText('Priya'));
  await press('cellMenu');
  await press('mergeCells');
  const merged = page.locator('td').first();
  await expect(merged).toHaveText('CertificatePriya');
  await press('alignCell');
  await press('borderCell');
  await press('borderAll');
  await page.getByLabel(t('common:canvas.table.cellBackgroundColor')).fill('#ffee88');
  await expect(merged).toHaveCSS('text-align', 'center');
  await expect(merged).toHaveCSS('border-left', '2px solid rgb(107, 114, 128)');
  await expect(merged).toHaveCSS('background-color', 'rgb(255, 238, 136)');
  await press('splitCell');
  await expect(page.locator('td')).toHaveCount(7);

  await page.getByText('20 June').click();
  await expect(button(page, t('common:canvas.table.alignCell'))).toHaveCount(0);
  await press('cellMenu');
  await page.keyboard.press('Escape');
  await expect(button(page, t('common:canvas.table.alignCell'))).toHaveCount(0);
  for (let step = 0; step < 5; step += 1) await page.keyboard.press('Control+z');
  expect(await linesOf(page)).toEqual(before);
  await expect(page.locator('td[style]')).toHaveCount(0);
});

test('the bars stay in view, and say why there can be no further column', async ({ page }) => {
  const row = `<tr>${'<td>a</td>'.repeat(26)}</tr>`;
  await developmentPages.open(page, { language: 'en', tables: `<table>${row.repeat(60)}</table>` });
  // The button of the first cell's menu leaves room to click on either side, though the cells are this narrow.
  for (const column of [0, 0, 1]) {
    await page.locator('td').nth(column).click();
    await expect(button(page, t('common:canvas.table.cellMenu'))).toBeVisible();
  }
  const add = button(page, t('common:canvas.table.addColumnDisabled'));
  await expect(add).toBeDisabled();
  await page.mouse.wheel(0, 900);
  await expect(page.locator('td').first()).not.toBeInViewport();
  await expect(add).toBeInViewport();
  await add.hover({ force: true });
  await expect(page.getByRole('tooltip')).toHaveText(t('common:canvas.table.addColumnDisabled'));
});
