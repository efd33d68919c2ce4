import { cp, mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { projectRoot } from '#scripts/lib/project.ts';
import { expect, scene } from './studio.ts';

const texts = {
  en: {
    folder: 'UK office',
    count: 13,
    sought: 'price',
    question: 'How much notice ends the distribution agreement?',
  },
  ko: { folder: '계약', count: 4, sought: '계약', question: '사무실 월세가 얼마야?' },
};

scene('questions about a folder', async ({ open, take, t, language, service }) => {
  const { count, sought, question, ...sample } = texts[language];
  const folder = join(await mkdtemp(join(tmpdir(), 'torvan-pictures-')), sample.folder);
  await cp(join(projectRoot, 'service/samples', sample.folder), folder, { recursive: true });
  const page = await open('workspace', service.account);
  await page.evaluate((account) => window.torvan.auth.login(account), service.account);
  await page.goto(`${page.url()}?projectPath=${encodeURIComponent(folder)}`);
  await expect(page.getByText(`${t('common:processingStatus.summaryCompleted')} ${count}`)).toBeVisible();
  const field = page.getByRole('textbox').and(page.locator(':visible'));
  await field.pressSequentially(`@${sought}`);
  await expect(page.getByRole('option').first()).toBeVisible();
  await take(page, 'home');

  await field.fill(question);
  await field.press('Enter');
  const references = page.locator('article').getByRole('link');
  await expect(references.first()).toBeVisible();
  await expect(page.getByRole('button', { name: t('chat:sendMessage') })).toBeVisible();
  await take(page, 'answer', { everySize: true });

  await references.first().click();
  await expect(page.locator('[data-passage]').first()).toBeInViewport();
  await take(page, 'source', { everySize: true });
  await page.getByRole('button', { name: t('common:navigation.chat'), exact: true }).click();
  await expect(page.getByRole('button', { name: question })).toBeVisible();
  await take(page, 'source-and-history');

  await page.keyboard.press('Escape');
  await page.locator('[data-ui="project-header.root"]').hover();
  const groups = page.getByRole('button', { name: t('common:scopeGroup.modeToggle') });
  await groups.click();
  await expect(page.getByText(t('common:scopeGroup.promptOverlay.missingActiveGroup.title'))).toBeVisible();
  await take(page, 'no-group');
  // The next scene finds the application as this one did.
  await groups.click();
});
