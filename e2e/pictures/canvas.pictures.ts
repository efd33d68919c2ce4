import { openSample } from './open-sample.ts';
import { expect, scene } from './studio.ts';

const texts = {
  en: {
    wish: 'Write a notice about when the distribution agreement ends',
    revision: 'Turn this into a bulleted list',
    word: 'agreement',
  },
  ko: { wish: '렌탈 약관에 대한 안내문을 써 줘', revision: '이걸 목록으로 바꿔 줘', word: '렌탈' },
};

scene('a canvas from its first word to its last version', async ({ open, take, t, language, service }) => {
  const { wish, revision, word } = texts[language];
  const page = await open('workspace', service.account);
  await openSample(page, language);
  const ask = async (text: string) => {
    const field = page.getByRole('textbox').and(page.locator(':visible')).last();
    await field.fill(text);
    await field.press('Enter');
  };
  await ask(wish);
  const paper = page.locator('[data-ui="canvas-editor.page"]');
  await expect(paper.locator('p').first()).toBeVisible();
  await expect(page.getByText(t('common:canvas.saved'))).toBeVisible();
  await take(page, 'written', { everySize: true });

  await paper.locator('p').last().click({ clickCount: 3 });
  await expect(page.getByRole('button', { name: t('common:canvas.askTorvan') })).toBeVisible();
  await take(page, 'selected');
  await page.getByRole('button', { name: t('common:canvas.askTorvan') }).click();
  await page.keyboard.type(revision);
  await take(page, 'asked');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('complementary', { name: t('common:canvas.reviewTitle') })).toBeVisible();
  await take(page, 'revised');
  await page.getByRole('button', { name: t('common:canvas.reviewOpenDiff') }).click();
  await expect(page.locator('[data-ui="canvas-diff-viewer.document"]')).toBeVisible();
  await take(page, 'changes', { everySize: true });
  await page.getByRole('radio', { name: t('common:canvas.versionDiffLayoutSplit') }).click();
  await take(page, 'changes-side-by-side');
  await page.getByRole('radio', { name: t('common:canvas.versionDiffLayoutUnified') }).click();
  await page.getByRole('button', { name: t('common:confirm'), exact: true }).click();

  await page.getByRole('button', { name: t('common:canvas.find.button') }).click();
  await page.keyboard.type(word);
  await take(page, 'found');
  await page.keyboard.press('Escape');

  await page.getByRole('button', { name: t('common:canvas.link.button') }).click();
  await take(page, 'link');
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: t('common:canvas.exportMenu') }).click();
  await take(page, 'export');
  await page.keyboard.press('Escape');

  await page.getByRole('button', { name: t('common:canvas.versionHistory') }).click();
  await page.getByRole('button', { name: /^v1/ }).click();
  await expect(page.getByText(/^v1 · /)).toBeVisible();
  await take(page, 'versions', { everySize: true });
  await page.getByRole('button', { name: t('common:canvas.versionRestoreThisVersion') }).click();
  await expect(page.locator('[data-ui="canvas-diff-viewer.summary"]')).toBeVisible();
  await take(page, 'restore');
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
});
