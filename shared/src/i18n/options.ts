import type { InitOptions } from 'i18next';
import { defaultLanguage, supportedLanguages } from './language.ts';
import { englishResources, koreanResources } from './resources.ts';

/** The same in every process; the language detector is the process's own. */
export const i18nOptions = {
  fallbackLng: defaultLanguage,
  supportedLngs: supportedLanguages,
  ns: Object.keys(koreanResources),
  defaultNS: 'common',
  load: 'languageOnly',
  lowerCaseLng: true,
  // An empty text is a text: some sentences need nothing where the other language has a word.
  returnEmptyString: true,
  interpolation: { escapeValue: false },
  missingInterpolationHandler: () => '',
  resources: { ko: koreanResources, en: englishResources },
} satisfies InitOptions;
