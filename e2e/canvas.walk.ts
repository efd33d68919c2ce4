import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from './fixtures.ts';
import { signIn } from './steps/sign-in.ts';
import { textsIn } from './steps/texts.ts';

const t = textsIn('en');

test('a text is written before its reader, corrected by hand, revised on request, taken back and restored', async ({
  application,
  service,
  folder,
}) => {
  await writeFile(
    join(folder, 'Launch meeting.txt'),
    'The purifier goes on sale on 15 September.\nThe web shop opens on 8 September.\n',
  );
  await application.start();
  const page = await signIn(application, service.account);
  await page.goto(`${page.url()}?projectPath=${encodeURIComponent(folder)}`);
  await expect(page.getByText('Done 1')).toBeVisible();
  const field = page.locator('[contenteditable]:visible').last();
  await field.fill('Write a notice about when the purifier goes on sale');
  await field.press('Enter');

  const canvas = page.locator('[data-ui="canvas-editor.page"]');
  const text = canvas.getByText('15 September');
  await expect(text).toBeVisible();
  await text.click();
  await page.keyboard.press('End');
  await page.keyboard.type(' Tell your neighbours.');
  for (let count = 0; count < 'neighbours.'.length; count += 1) await page.keyboard.press('Shift+ArrowLeft');
  await page.getByRole('button', { name: t('common:canvas.toolbar.bold') }).click();
  await expect(canvas.locator('strong')).toHaveText('neighbours.');
  const unsaved = page.getByRole('tab', { name: /^Notice.*●$/ });
  await expect(unsaved).toBeVisible();
  await expect(unsaved).toBeHidden();

  await canvas.getByText('The web shop').click({ clickCount: 3 });
  await page.getByRole('button', { name: t('common:canvas.askTorvan') }).click();
  await page.keyboard.type('Replace 8 September with 1 October');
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

  await application.shell.clickMenuItem('application', t('menu:view'), t('menu:refresh'));
  await expect(canvas.getByText('Tell your neighbours.')).toBeVisible();

  await page.getByRole('button', { name: t('common:canvas.versionHistory') }).click();
  const history = page.getByRole('dialog', { name: t('common:canvas.versionHistory') });
  await history.getByRole('radio', { name: t('common:canvas.versionDiffTab') }).click();
  await history.getByRole('button', { name: /^v1/ }).click();
  await history.getByRole('button', { name: t('common:canvas.versionRestoreThisVersion') }).click();
  const question = page.getByRole('dialog', { name: t('common:canvas.versionRestoreConfirmTitle') });
  await expect(question.locator('[data-diff-kind="delete"]').first()).toBeVisible();
  await question.getByRole('button', { name: t('common:canvas.versionRestoreThisVersion') }).click();
  await expect(history).toBeHidden();
  await expect(canvas.getByText('Tell your neighbours.')).toBeHidden();

  await page.keyboard.press('Control+w');
  await expect(canvas).toBeHidden();
  const list = page.getByRole('region', { name: t('common:canvas.sectionTitle') });
  await list.getByRole('button', { name: t('common:canvas.sectionTitle') }).click();
  await list.getByRole('button', { name: /^Notice/ }).click();
  await expect(canvas).toContainText('The web shop');
});

test('a Korean syllable that is being composed stays whole while the canvas is saved', async ({
  application,
  service,
  folder,
}) => {
  await writeFile(join(folder, '회의.txt'), '회의는 금요일이다.');
  await application.start();
  const page = await signIn(application, service.account);
  await page.goto(`${page.url()}?projectPath=${encodeURIComponent(folder)}`);
  await expect(page.getByText('Done 1')).toBeVisible();
  const field = page.locator('[contenteditable]:visible').last();
  await field.fill('회의 안내문을 써 줘');
  await field.press('Enter');
  const canvas = page.locator('[data-ui="canvas-editor.page"]');
  await canvas.getByText('금요일').click();
  await page.keyboard.press('End');
  await page.keyboard.press('Enter');

  const keyboard = await page.context().newCDPSession(page);
  const compose = (text: string) =>
    keyboard.send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    });
  await compose('하');
  // The new paragraph gets its id from the service while its syllable is open.
  const saved = page.locator('[data-ui="canvas-save-indicator.status"]');
  await expect(saved).toHaveText(t('common:canvas.saving'));
  await expect(saved).toHaveText(t('common:canvas.saved'));
  await compose('한');
  await keyboard.send('Input.insertText', { text: '한' });
  await page.keyboard.type('글');
  await expect(canvas.locator('p').last()).toHaveText('한글');
});
