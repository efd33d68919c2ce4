import type { LanguageCode } from '../i18n/language.ts';
import type { BuildSettings } from './build-settings.ts';

/** Where the documentation begins. */
export function introductionAddress(
  { docsBaseUrl }: Pick<BuildSettings, 'docsBaseUrl'>,
  language: LanguageCode,
): string {
  return `${docsBaseUrl}${language === 'ko' ? '' : '/en'}/getting-started/introduction`;
}
