import type { Page } from '@playwright/test';
import { type LanguageCode, languageLabels } from '#shared/i18n/language.ts';

/** With the selector that every page has, whatever language it is in. */
export async function chooseLanguage(page: Page, language: LanguageCode): Promise<void> {
  await page.getByRole('button', { name: /language/i }).click();
  await page.getByRole('option', { name: languageLabels[language] }).click();
}
