import i18next, { type TFunction } from 'i18next';
import type { LanguageCode } from '#shared/i18n/language.ts';
import { i18nOptions } from '#shared/i18n/options.ts';

/** Looks up what the pages show, as in `t('auth:login')`. */
export type Texts = TFunction;

export function textsIn(language: LanguageCode): Texts {
  const texts = i18next.createInstance();
  void texts.init({ ...i18nOptions, lng: language, initAsync: false });
  return texts.t;
}
