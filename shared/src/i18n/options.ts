import type { InitOptions } from 'i18next';
import { defaultLanguage, supportedLanguages } from './language.ts';
import { englishResources, koreanResources } from './resources.ts';

/** Shared by all processes; each detects the language in its own way. */
export const i18nOptions = {
  fallbackLng: defaultLanguage,
  supportedLngs: supportedLanguages,
  ns: Object.keys(koreanResources),
  defaultNS: 'common',
  load: 'languageOnly',
  lowerCaseLng: true,
  // Some texts are intentionally empty in one language.
  returnEmptyString: true,
  interpolation: { escapeValue: false },
  missingInterpolationHandler: () => '',
  resources: { ko: koreanResources, en: englishResources },
} satisfies InitOptions;
