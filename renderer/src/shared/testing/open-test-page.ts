import i18next from 'i18next';
import type { LanguageCode } from '#shared/i18n/language.ts';
import { PageI18nService } from '../i18n/page-i18n-service.ts';
import './clean-dom.ts';
import { publishTestBridge } from './test-bridge.ts';

/** Gives the test what a window gives its page before anything renders: a new bridge, and the texts. */
export async function openTestPage(language: LanguageCode = 'ko') {
  const bridge = publishTestBridge();
  await new PageI18nService().init();
  await i18next.changeLanguage(language);
  return bridge;
}
