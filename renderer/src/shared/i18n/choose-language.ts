import i18next from 'i18next';
import type { LanguageCode } from '#shared/i18n/language.ts';
import { writeConfig } from '../config/page-config.ts';

/** The user's own choice, the only one that is stored; from there every other window follows. */
export function chooseLanguage(language: LanguageCode): void {
  void i18next.changeLanguage(language);
  writeConfig('language', language);
}
