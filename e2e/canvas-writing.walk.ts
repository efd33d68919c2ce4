import { expect } from './fixtures.ts';
import { test } from './steps/write-canvas.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');

test('people write wherever they press, see each line they type, and reach everything by keys', async ({
  writeCanvas,
}) => {
  const { page, canvas } = await writeCanvas('The purifier goes on sale soon.');
  const press = async (keys: string, times = 1) => {
    for (let count = 0; count < times; count += 1) await page.keyboard.press(keys);
  };
  const paper = await canvas.boundingBox();
  if (!paper) throw new Error('No paper');

  // On the white paper below the text.
  await page.mouse.click(paper.x + 60, paper.y + paper.height - 20);
  await page.keyboard.type(' Tell everybody.');
  await expect(canvas.getByText('goes on sale soon. Tell everybody.')).toBeVisible();

  // On the line above a table that has just been worked on, right above its column.
  await press('Enter');
  await page.getByRole('button', { name: t('common:canvas.insertTable') }).click();
  const column = page.getByRole('button', { name: t('common:canvas.table.deleteColumn') });
  await expect(column).toBeVisible();
  const bar = await column.boundingBox();
  const line = await canvas.getByText('Tell everybody.').boundingBox();
  expect((line?.y ?? 0) + (line?.height ?? 0)).toBeLessThanOrEqual(bar?.y ?? 0);

  // At the end of a long text, which doesn't move sideways when it gets a scroll bar.
  const sides = async () => {
    const { x = 0, width = 0 } = (await canvas.boundingBox()) ?? {};
    return [x, x + width];
  };
  const before = await sides();
  await press('Control+End');
  await press('Enter', 40);
  await page.keyboard.type('Sincerely');
  const desk = await canvas.locator('..').boundingBox();
  const roomBelow = async () => {
    const last = await canvas.getByText('Sincerely').boundingBox();
    return (desk?.y ?? 0) + (desk?.height ?? 0) - (last?.y ?? 0) - (last?.height ?? 0);
  };
  // The line is a little higher than the caret.
  await expect.poll(roomBelow).toBeGreaterThan(150);
  expect(await sides()).toEqual(before);

  await press('Shift+Home');
  const ask = page.getByRole('button', { name: t('common:canvas.askTorvan') });
  await expect(ask).toBeVisible();
  await press('Escape');
  await press('Tab');
  await expect(ask).toBeFocused();
  for (const key of ['Shift+Tab', 'Escape', 'Shift+Tab', 'Home']) await press(key);
  const kind = page.getByRole('button', { name: t('common:canvas.heading.paragraph') });
  await expect(kind).toBeFocused();
  await press('ArrowDown');
  await expect(page.getByRole('option', { selected: true })).toBeFocused();
  await press('ArrowDown', 2);
  await press('Enter');
  await expect(canvas.getByRole('heading', { level: 2, name: 'Sincerely' })).toBeVisible();
});

test('a canvas goes on as it was when its tab comes back or moves to the other half', async ({
  writeCanvas,
}) => {
  const { page, canvas } = await writeCanvas('The purifier goes on sale soon.');
  await canvas.getByText('soon.').click();
  await page.keyboard.press('Control+End');
  for (let line = 0; line < 40; line += 1) await page.keyboard.press('Enter');
  await page.keyboard.type('Sincerely');
  const line = canvas.getByText('Sincerely');
  const before = await line.boundingBox();
  await page.getByText('Launch meeting.txt').first().dblclick();
  await expect(page.getByRole('tab')).toHaveCount(2);
  await page.getByRole('tab', { name: /^Notice/ }).click();
  await expect.poll(async () => (await line.boundingBox())?.y).toBeCloseTo(before?.y ?? 0, -1);
  await page.keyboard.type(' yours');
  await expect(canvas.getByText('Sincerely yours')).toBeVisible();

  await page.getByRole('tab', { name: /^Notice/ }).click({ button: 'right' });
  await page.getByRole('menuitem', { name: t('menu:contextMenu.splitRight') }).click();
  await expect(page.locator('[data-workspace-pane="sub"]').getByText('soon.')).toBeVisible();
  await canvas.getByText('soon.').click();
  await page.keyboard.press('End');
  await page.keyboard.type(' Tell everybody.');
  await expect(canvas.getByText('soon. Tell everybody.')).toBeVisible();
});
