import { expect } from './fixtures.ts';
import { ask } from './steps/ask.ts';
import { openProject } from './steps/open-project.ts';
import { test } from './steps/write-canvas.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');

test('a text is written before its reader, corrected by hand, revised on request, taken back and restored', async ({
  writeCanvas,
  application,
}) => {
  const { page, canvas } = await writeCanvas(
    'The purifier goes on sale on 15 September.',
    'The web shop opens on 8 September.',
  );
  const hasSeenMark = Promise.withResolvers<void>();
  await page.route(/\/canvases\/\d+$/, (route) => hasSeenMark.promise.then(() => route.continue()));
  await canvas.getByText('15 September').click();
  await page.keyboard.press('End');
  await page.keyboard.type(' Tell your neighbours.');
  for (let count = 0; count < 'neighbours.'.length; count += 1) await page.keyboard.press('Shift+ArrowLeft');
  await page.getByRole('button', { name: t('common:canvas.toolbar.bold') }).click();
  await expect(canvas.locator('strong')).toHaveText('neighbours.');
  const unsaved = page.getByRole('tab', { name: /^Notice.*●$/ });
  await expect(unsaved).toBeVisible();
  hasSeenMark.resolve();
  await expect(unsaved).toBeHidden();

  const askAboutShop = async () => {
    await canvas.getByText('The web shop').click({ clickCount: 3 });
    await page.getByRole('button', { name: t('common:canvas.askTorvan') }).click();
  };
  await askAboutShop();
  await expect(page.getByText('“The web shop opens on 8 September.”')).toBeVisible();
  // Without a selection the field has the focus, but real keys write nothing.
  expect(await page.evaluate(() => getSelection()?.rangeCount)).toBe(1);
  await askAboutShop();
  await page.keyboard.type('Replace 8 September with 1 October');
  await expect(page.getByText('“The web shop opens on 8 September.”')).toBeVisible();
  await page.keyboard.press('Enter');
  const review = page.getByRole('complementary', { name: t('common:canvas.reviewTitle') });
  await expect(review).toBeVisible();
  await expect(canvas).toContainText('opens on 1 October');
  await review.getByRole('button', { name: t('common:canvas.reviewOpenDiff') }).click();
  const changes = page.getByRole('dialog', { name: t('common:canvas.reviewDiffTitle') });
  await expect(changes.locator('del').first()).toBeVisible();
  await changes.getByRole('button', { name: t('common:canvas.reviewRevert') }).click();
  await expect(canvas).toContainText('opens on 8 September');
  await expect(canvas).toContainText('Tell your neighbours.');

  const reloaded = page.waitForEvent('load');
  await application.shell.clickMenuItem('application', t('menu:view'), t('menu:refresh'));
  await reloaded;
  await expect(canvas.getByText('Tell your neighbours.')).toBeVisible();

  await canvas.getByText('Tell your neighbours.').click();
  await page.keyboard.press('End');
  await page.keyboard.type(' Soon.');
  await page.getByRole('button', { name: t('common:canvas.versionHistory') }).click();
  const history = page.getByRole('dialog', { name: t('common:canvas.versionHistory') });
  // The current version is what was just typed.
  await expect(history.getByText('Tell your neighbours. Soon.')).toBeVisible();
  await history.getByRole('radio', { name: t('common:canvas.versionDiffTab') }).click();
  await history.getByRole('button', { name: /^v1/ }).click();
  await history.getByRole('button', { name: t('common:canvas.versionRestoreThisVersion') }).click();
  const question = page.getByRole('dialog', { name: t('common:canvas.versionRestoreConfirmTitle') });
  await expect(question.locator('[data-diff-kind="delete"]').first()).toBeVisible();
  await question.getByRole('button', { name: t('common:canvas.versionRestoreThisVersion') }).click();
  await expect(history).toBeHidden();
  await expect(canvas.getByText('Tell your neighbours.')).toBeHidden();

  // Nothing is selected, and the latest words are not saved yet.
  await canvas.getByText('The web shop').click();
  await page.keyboard.press('End');
  await page.keyboard.type(' See you there.');
  await ask(page, 'Replace 8 September with 1 October in the notice');
  await expect(canvas).toContainText('The web shop opens on 1 October. See you there.');

  await page.keyboard.press('Control+w');
  await expect(canvas).toBeHidden();
  const list = page.getByRole('region', { name: t('common:canvas.sectionTitle') });
  await list.getByRole('button', { name: t('common:canvas.sectionTitle') }).click();
  await list.getByRole('button', { name: /^Notice/ }).click();
  await expect(canvas).toContainText('The web shop');

  await page.setViewportSize({ width: 900, height: 600 });
  await page.getByRole('button', { name: t('content:mainContent.splitViewButton') }).click();
  await expect(page.getByText(t('content:mainContent.splitViewGuideTitle'))).toBeVisible();
  const hiddenWidth = () =>
    canvas.evaluate((text) => {
      const desk = text.closest('[data-ui="canvas-editor.page"]')?.parentElement;
      return desk ? desk.scrollWidth - desk.clientWidth : undefined;
    });
  await expect.poll(hiddenWidth).toBe(0);
});

test('an answer that would be words alone is written into a canvas where one is wanted', async ({
  application,
  service,
  folder,
}) => {
  const page = await openProject(
    { application, service, folder },
    { 'Lease.txt': 'The rent is 800 pounds.' },
  );
  await ask(page, 'How much is the rent?');
  const answer = page.getByRole('article').getByText('800 pounds');
  await expect(answer).toBeVisible();
  const choice = page
    .locator('[aria-pressed]')
    .and(page.getByRole('button', { name: t('chat:canvasMode.label') }));
  await choice.click();
  await ask(page, 'How much is the rent?');
  await expect(page.locator('[data-ui="canvas-editor.page"]')).toContainText('800 pounds');
  await expect(choice).toHaveAttribute('aria-pressed', 'false');
});
