import type { TranslationKey } from '../i18n/keys.ts';
import { AppError, errorKeyOf } from './app-error.ts';
import { messageOf } from './describe-error.ts';

/** What people read of an error, by its code. One that is not listed shows its own message. */
const texts: Readonly<Record<string, TranslationKey>> = {
  'APIClient:Network': 'errors:noConnection',
  'APIClient:JsonParse': 'errors:serviceFailing',
  'APIClient:ReauthUnavailable': 'errors:sessionExpired',
  'API:HTTP:401': 'errors:sessionExpired',
  'API:HTTP:403': 'errors:notAllowed',
  'API:HTTP:404': 'errors:notFound',
  'API:HTTP:429': 'errors:tooManyRequests',
  'AppShell:InvalidExternalUrl': 'errors:invalidAddress',
  'AppShell:InvalidDownloadUrl': 'errors:invalidAddress',
  'Project:NewFolderNameRequired': 'content:mainContent.folderNameRequired',
  'Project:NewFolderNameInvalid': 'content:mainContent.folderNameInvalid',
  'Project:NewFolderParentMissing': 'content:mainContent.folderLocationRequired',
  'Project:NewFolderAlreadyExists': 'content:mainContent.folderAlreadyExists',
  'Project:NewFolderCreateFailed': 'content:mainContent.folderCreateFailed',
  'ProjectService:AccountChanged': 'errors:projectAccountChanged',
  'Updater:DownloadBroken': 'errors:downloadBroken',
};

/** In the language of `translate`. */
export function textOfError(error: unknown, translate: (key: TranslationKey) => string): string {
  const textKey = textKeyOf(codeOfError(error));
  return textKey ? translate(textKey) : messageOf(error);
}

/** Errors are wrapped on their way up, so the innermost code with a text says what happened. */
export function codeOfError(error: unknown): string | undefined {
  if (!(error instanceof Error)) return undefined;
  const innerCode = codeOfError(error.cause);
  if (textKeyOf(innerCode)) return innerCode;
  return error instanceof AppError && error.code !== undefined ? errorKeyOf(error) : undefined;
}

function textKeyOf(code = ''): TranslationKey | undefined {
  if (code.startsWith('API:HTTP:5')) return 'errors:serviceFailing';
  return texts[code] ?? (code.startsWith('API:HTTP:') ? 'errors:requestRefused' : undefined);
}
