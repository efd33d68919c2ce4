import type { LanguageCode } from '../i18n/language.ts';
import type { BuildSettings } from './build-settings.ts';

/** Address of the first page of the documentation. */
export function introductionAddress(
  { docsBaseUrl }: Pick<BuildSettings, 'docsBaseUrl'>,
  language: LanguageCode,
): string {
  return `${docsBaseUrl}${language === 'ko' ? '' : '/en'}/getting-started/introduction`;
}
