export type LanguageCode = 'ko' | 'en';

export const supportedLanguages: readonly LanguageCode[] = ['ko', 'en'];
export const defaultLanguage: LanguageCode = 'ko';
export const languageLabels: Record<LanguageCode, string> = { ko: '한국어', en: 'English' };

/** Converts any stored, detected or selected language to a supported one. */
export function normalizeLanguage(value: unknown): LanguageCode {
  if (typeof value !== 'string') return defaultLanguage;
  const code = value.trim().toLowerCase().split('-', 1)[0];
  return supportedLanguages.find((language) => language === code) ?? defaultLanguage;
}
