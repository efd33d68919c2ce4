/*
 * Copies a sample folder into a fresh temporary directory, opens the copy in the page and waits
 * until its documents are processed.
 */
import { cp, mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { projectRoot } from '#scripts/lib/project.ts';
import type { LanguageCode } from '#shared/i18n/language.ts';
import { textsIn } from '../texts.ts';
import { expect } from './studio.ts';

/**
 * The count is part of the text that is waited for: the English sample is ready once the completed
 * label is followed by 13.
 */
const samples = { en: { name: 'UK office', count: 13 }, ko: { name: '계약', count: 4 } };

/** Shows the home of a sample folder whose documents can be asked about, and answers where the folder lies. */
export async function openSample(page: Page, language: LanguageCode): Promise<string> {
  const { name, count } = samples[language];
  const folder = join(await mkdtemp(join(tmpdir(), 'torvan-pictures-')), name);
  await cp(join(projectRoot, 'service/samples', name), folder, { recursive: true });
  // Appends a query to the present address, so the page must not have one yet.
  await page.goto(`${page.url()}?projectPath=${encodeURIComponent(folder)}`);
  const done = textsIn(language)('common:processingStatus.summaryCompleted');
  await expect(page.getByText(`${done} ${count}`)).toBeVisible();
  return folder;
}
