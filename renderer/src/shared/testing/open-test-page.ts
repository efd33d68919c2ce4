import i18next from 'i18next';
import type { LanguageCode } from '#shared/i18n/language.ts';
import { queryClient } from '../account/query-client.tsx';
import { PageI18nService } from '../i18n/page-i18n-service.ts';
import './clean-dom.ts';
import { publishTestBridge } from './test-bridge.ts';

/**
 * Gives the test what a window gives its page before anything renders: a new bridge, the texts, and nothing read from
 * the service yet. What can't be read is tried again without a pause.
 */
export async function openTestPage(language: LanguageCode = 'ko') {
  const bridge = publishTestBridge();
  // A database that never answers.
  globalThis.indexedDB ??= { open: () => ({}) } as never;
  const { queries, ...others } = queryClient.getDefaultOptions();
  queryClient.clear();
  queryClient.setDefaultOptions({ ...others, queries: { ...queries, retryDelay: 0 } });
  await new PageI18nService().init();
  await i18next.changeLanguage(language);
  return bridge;
}
