import type { LanguageCode } from '#shared/i18n/language.ts';
import type { BuildSettings } from '#shared/settings/build-settings.ts';

/** The form knows already what the page can tell. */
export function feedbackAddress(
  { feedbackFormUrls }: Pick<BuildSettings, 'feedbackFormUrls'>,
  language: LanguageCode,
  email = '',
): string {
  const system = window.platform === 'darwin' ? 'macOS' : 'Windows';
  const values = `prefill_OS=${encodeURIComponent(system)}&prefill_Email=${encodeURIComponent(email)}`;
  return `${feedbackFormUrls[language]}?${values}`;
}
