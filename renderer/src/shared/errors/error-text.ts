import i18next from 'i18next';
import { textOfError } from '#shared/errors/error-text.ts';

/** What people read of an error, in the language of the page. */
export function errorText(error: unknown): string {
  return textOfError(error, (key, values) => i18next.t(key, values));
}
