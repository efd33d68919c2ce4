import type { Locator, Page } from '@playwright/test';
import { TestClient } from '#service/testing/test-client.ts';
import { test as base, expect } from './display-fixtures.ts';
import { ask, questionField } from './steps/ask.ts';
import { CELLS } from './steps/marked-cells.ts';
import { openProject } from './steps/open-project.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');

const documents = {
  'Spare parts.csv': 'Part,Price\nValve,8700\nFilter,400\nScrew,12',
  'Travel rules.md':
    '# Travel rules\n\n## Hotels\n\nUp to 90 a night. Ask first.\n\n## Trains\n\nBy rail. Ask first.',
};

const attach = (page: Page) => page.getByRole('button', { name: t('chat:fileRevisionAttach') });
const target = (page: Page, label: string) => page.getByText(t('chat:fileRevisionTarget', { label })).last();

interface Fixtures {
  /** Has a file with this name made of the documents, and opens it. */
  openMade(request: string, name: string): Promise<Page>;
}

const test = base.extend<Fixtures>({
  openMade: ({ application, service, folder }, use) =>
    use(async (request, name) => {
      const page = await openProject({ application, service, folder }, documents);
      await ask(page, request);
      await page.locator('article').last().getByRole('button', { name }).click();
      return page;
    }),
});

test('only the cells change that were chosen in a workbook', async ({ openMade, display }) => {
  const page = await openMade('Put the spare part prices into an Excel file', 'Spare parts.xlsx');
  const grid = page.locator(`[data-ui="excel-viewer.grid"] ${CELLS}`).first();
  const range = page.getByRole('textbox', { name: t('chat:fileRevisionCellRange') });
  await expect(async () => {
    await grid.click({ position: { x: 240, y: 55 } });
    await expect(range).toHaveValue('B2', { timeout: 1000 });
  }).toPass();
  await attach(page).click();
  await expect(target(page, 'Spare parts.xlsx · B2')).toBeVisible();
  await expect(questionField(page)).toBeFocused();
  await display.type('Change it to 9000');
  await display.press('Return');
  await expect(page.getByText(t('viewers:previewUpdatedToVersion', { version: 2 }))).toBeVisible();
  await expect.poll(() => cellsIn(page, grid)).toBe('Part\tPrice\nValve\t9000\nFilter\t400\nScrew\t12');

  await expect(range).toHaveValue('A1:B4');

  // By keyboard alone: a range that is not there, then one that is.
  await range.click();
  await display.press('ctrl+a');
  await display.type('Z');
  await display.press('Return');
  await expect(page.getByRole('alert').filter({ hasText: t('chat:fileRevisionNoCells') })).toBeVisible();
  await display.press('BackSpace');
  await display.type('b2:zz9999999');
  await display.press('Return');
  await expect(target(page, 'Spare parts.xlsx · B2:B4')).toBeVisible();
  await range.click();
  await display.press('ctrl+a');
  await display.type('b2:b3');
  await display.press('Return');
  await display.type('Lower the prices by 10%');
  await display.press('Return');
  await expect(page.getByText(t('viewers:previewUpdatedToVersion', { version: 3 }))).toBeVisible();
  await expect.poll(() => cellsIn(page, grid)).toBe('Part\tPrice\nValve\t8100\nFilter\t360\nScrew\t12');
});

test('only the passage changes that was chosen in a document', async ({ openMade, display }) => {
  const page = await openMade('Make a Word document of the travel rules', 'Travel rules.docx');
  const lines = page.locator('.textLayer').getByText('Ask first.');
  await lines.last().click({ clickCount: 3 });
  await attach(page).click();
  await expect(target(page, 'Travel rules.docx')).toBeVisible();
  await display.type('Replace Ask first with Just go');
  await display.press('Return');
  await expect(page.getByText(t('viewers:previewUpdatedToVersion', { version: 2 }))).toBeVisible();
  await expect(page.locator('.textLayer').getByText('By rail. Just go.')).toBeVisible();
  await expect(page.locator('.textLayer').getByText('Up to 90 a night. Ask first.')).toBeVisible();
});

test('a change that is being written keeps its part of the file through a restart, a reload and a kill', async ({
  application,
  folder,
  openMade,
  display,
}) => {
  let page = await openMade('Put the spare part prices into a CSV file', 'Spare parts.csv');
  const cells = page.getByRole('cell', { name: '8700' });
  await cells.click();
  await attach(page).click();
  const label = 'Spare parts.csv · B2';
  await expect(target(page, label)).toBeVisible();

  await display.type('Change it to 9000');
  const untilKept = async () => {
    page = await application.window('workspace');
    await expect(questionField(page)).toHaveText('Change it to 9000');
    await expect(target(page, label)).toBeVisible();
  };
  await application.quit();
  await application.start(`--open-project=${folder}`);
  await untilKept();
  await page.reload();
  await untilKept();
  await application.kill('SIGKILL');
  await application.start(`--open-project=${folder}`);
  await untilKept();
});

test('a change that waits for another answer keeps its part, and leads back to the conversation of its file', async ({
  service,
  openMade,
  display,
}) => {
  const client = await TestClient.signedIn(service);
  const page = await openMade('Put the spare part prices into a CSV file', 'Spare parts.csv');
  const price = page.getByRole('cell', { name: '8700' });
  await expect(price).toBeVisible();
  const path = '/core/conversations/*/runs';
  await client.post('/dev/trouble', { path, delay_ms: 600_000, effect: { kind: 'run', fails: false } });
  await ask(page, 'How much is the screw?');
  await page.getByRole('button', { name: t('chat:newChat') }).click();

  await price.click();
  await attach(page).click();
  const label = 'Spare parts.csv · B2';
  await expect(target(page, label)).toBeVisible();
  await expect(page.getByRole('heading', { name: 'How much is the screw?' })).toBeVisible();
  await display.type('Change it to 900');
  await display.press('Return');
  const waiting = page.getByRole('region', { name: 'queued' }).getByRole('listitem');
  await expect(waiting).toContainText(['Change it to 900']);
  await expect(target(page, label)).toBeHidden();
  await waiting.getByRole('button', { name: t('chat:steering.edit') }).click();
  await expect(target(page, label)).toBeVisible();
  await display.type('0');
  await display.press('Return');
  await expect(waiting).toContainText(['Change it to 9000']);
  // Until then it is being stored.
  await expect(page.getByRole('region', { name: 'queued' })).not.toHaveAttribute('aria-busy');
  await page.reload();
  await expect(waiting).toContainText(['Change it to 9000']);
  await client.delete('/dev/trouble');
  await expect(page.getByRole('cell', { name: '9000' })).toBeVisible();
});

test('only the slide changes that is on view', async ({ openMade, display }) => {
  const page = await openMade('Turn the travel rules into slides', 'Travel rules.pptx');
  const slide = (text: string) => page.locator('.textLayer').getByText(text);
  await expect(slide('Up to 90 a night.')).toBeVisible();
  await page.getByRole('document', { name: 'Travel rules.pptx' }).focus();
  await display.press('End');
  await expect(page.getByRole('radio', { name: t('chat:fileRevisionSlide', { number: 3 }) })).toBeChecked();
  await attach(page).click();
  await display.type('Replace Ask first with Just go');
  await display.press('Return');
  await expect(slide('Just go.')).toHaveCount(1);
  await expect(slide('Ask first.')).toHaveCount(1);
  await expect(slide('Just go.')).toBeInViewport();
});

/** As a spreadsheet would get them. */
async function cellsIn(page: Page, grid: Locator): Promise<string> {
  await grid.focus();
  await page.keyboard.press('Control+a');
  return page.evaluate(() => {
    const event = new ClipboardEvent('copy', {
      clipboardData: new DataTransfer(),
      bubbles: true,
      cancelable: true,
    });
    document.activeElement?.dispatchEvent(event);
    return event.clipboardData?.getData('text/plain') ?? '';
  });
}
