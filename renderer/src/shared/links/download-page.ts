import { normalizeLanguage } from '#shared/i18n/language.ts';
import { buildSettings } from '../config/build-settings.ts';

/** Where people get the installer themselves. */
export function downloadPage(language: string): string {
  return `${buildSettings.downloadPageBaseUrl}/${normalizeLanguage(language)}/download`;
}
