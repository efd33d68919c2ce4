import i18next from 'i18next';
import { initReactI18next } from 'react-i18next';
import { normalizeLanguage } from '#shared/i18n/language.ts';
import { i18nOptions } from '#shared/i18n/options.ts';
import { onConfigChanged, readConfig } from '../config/page-config.ts';

/** Keeps the page's texts in the application's language. It only follows; choosing one is `chooseLanguage`. */
export class PageI18nService {
  async init(): Promise<void> {
    const stored = await readConfig('language').catch(() => undefined);
    i18next.on('languageChanged', showLanguage);
    // The tables are part of the page, so no change can slip in between the start and the subscription.
    const started = i18next.use(initReactI18next).init({
      ...i18nOptions,
      lng: normalizeLanguage(stored?.ok ? stored.data : undefined),
      initAsync: false,
      react: { useSuspense: false },
    });
    onConfigChanged(async ({ key, value }) => {
      if (key !== 'language' || typeof value !== 'string') return;
      const language = normalizeLanguage(value);
      if (language !== i18next.language) await i18next.changeLanguage(language);
    });
    await started;
  }
}

/** Screen readers and line breaking go by the document's language. */
function showLanguage(language: string): void {
  document.documentElement.lang = language;
}
