import { test as base, type Page } from '@playwright/test';
import { developmentPages } from './development-pages.ts';
import { expect } from './fixtures.ts';
import { textsIn } from './steps/texts.ts';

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
  expect(await widths()).toEqual([task - 60, owner + 60, ...others]);
  await page.keyboard.press('Control+z');
  expect(await widths()).toEqual(before);
});
