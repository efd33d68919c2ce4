/*
 * Finds the translated text for an error. `codeOfError` walks down the chain of causes and picks
 * one code, `textKeyOf` maps that code to a translation key, and `textOfError` translates it or
 * falls back to the given text. The codes in the table are the keys that `errorKeyOf` builds by
 * joining code parts with colons, so a changed code part in an `AppError` needs the same change
 * here. Otherwise the error silently loses its translation.
 */
import type { TranslationKey } from '../i18n/keys.ts';
import { AppError, errorKeyOf } from './app-error.ts';
import { messageOf } from './describe-error.ts';

/** The local disk is full, as reported by the file system or by SQLite. */
export const DISK_FULL = 'DiskFull';
const SQLITE_FULL = 13;

/** Translated messages by error code. */
const texts: Readonly<Record<string, TranslationKey>> = {
  [DISK_FULL]: 'errors:diskFull',
  'APIClient:Network': 'errors:noConnection',
  'APIClient:JsonParse': 'errors:serviceFailing',
  'APIClient:ReauthUnavailable': 'errors:sessionExpired',
  'API:HTTP:401': 'errors:sessionExpired',
  'API:HTTP:403': 'errors:notAllowed',
  'API:HTTP:404': 'errors:notFound',
  'API:HTTP:429': 'errors:tooManyRequests',
  'Auth:TemporaryPasswordExpired': 'auth:temporaryPasswordExpired',
  'Admission:Missing': 'errors:sessionExpired',
  'AppShell:InvalidExternalUrl': 'errors:invalidAddress',
  'AppShell:InvalidDownloadUrl': 'errors:invalidAddress',
  'Project:NewFolderNameRequired': 'content:mainContent.folderNameRequired',
  'Project:NewFolderNameInvalid': 'content:mainContent.folderNameInvalid',
  'Project:NewFolderParentMissing': 'content:mainContent.folderLocationRequired',
  'Project:NewFolderAlreadyExists': 'content:mainContent.folderAlreadyExists',
  'Project:NewFolderCreateFailed': 'content:mainContent.folderCreateFailed',
  'ProjectService:AccountChanged': 'errors:projectAccountChanged',
  'Updater:DownloadBroken': 'errors:downloadBroken',
  'Code:FolderMissing': 'code:problem.folderMissing',
  'Code:FolderNotChosen': 'code:problem.folderNotChosen',
  'Code:TooManyTerminals': 'code:problem.tooManyTerminals',
  'Code:GitMissing': 'code:problem.gitMissing',
  'Code:GitFailed': 'code:problem.gitFailed',
  'Code:GitRefused': 'code:problem.gitRefused',
  'Code:NothingToCommit': 'code:git.clean',
  'Code:CommitMessageMissing': 'code:problem.commitMessageMissing',
  'Code:BranchNameInvalid': 'code:problem.branchNameInvalid',
  'Code:NotOnBranch': 'code:problem.notOnBranch',
  'Code:RemoteMissing': 'code:problem.remoteMissing',
  'Code:RemoteUnsafe': 'code:problem.remoteUnsafe',
  'Code:NoRepository': 'code:problem.noRepository',
  'Code:RepositoryElsewhere': 'code:problem.repositoryElsewhere',
  'Code:RepositoryHasLinks': 'code:problem.repositoryHasLinks',
  'Code:RepositoryRemains': 'code:problem.repositoryRemains',
  'Code:RepositoryUnknown': 'code:problem.repositoryUnknown',
  'Code:ServerNamed': 'code:problem.serverNamed',
  'Code:TargetChanged': 'code:problem.targetChanged',
  'Code:FileUnreadable': 'code:problem.fileUnreadable',
  'Code:NotAvailable': 'code:problem.notAvailable',
  'Code:NotStarted': 'code:problem.notStarted',
  'Code:SessionMissing': 'code:problem.sessionMissing',
  'Code:ModelUnknown': 'code:problem.modelUnknown',
  'Code:SignInNeeded': 'code:problem.signInNeeded',
  'Code:SignInExpired': 'code:problem.signInExpired',
  'Code:ServiceUnreachable': 'code:problem.serviceUnreachable',
  'Code:GatewayMissing': 'code:problem.gatewayMissing',
  'Code:TokenRefused': 'code:problem.tokenRefused',
  'Code:TokenMissing': 'code:problem.tokenMissing',
  'Code:HarnessMissing': 'code:problem.harnessMissing',
  'Code:HarnessEndedAtOnce': 'code:problem.harnessEndedAtOnce',
  'Code:HarnessNotReady': 'code:problem.harnessNotReady',
  'Code:HarnessEnded': 'code:problem.harnessEnded',
};

/**
 * Translates an error; its `meta` fills the placeholders of the text. Errors without a translation give
 * `otherwise`.
 */
export function textOfError(
  error: unknown,
  translate: (key: TranslationKey, values?: Record<string, unknown>) => string,
  otherwise = messageOf(error),
): string {
  // The code may come from a nested cause, but the placeholders are filled from the `meta` of the
  // outer error.
  const textKey = textKeyOf(codeOfError(error));
  return textKey ? translate(textKey, error instanceof AppError ? error.meta : {}) : otherwise;
}

/** The innermost code that has a translation, since outer errors only add context. */
export function codeOfError(error: unknown): string | undefined {
  // Ends the recursion: a missing cause, or one that is not an `Error`, has no code.
  if (!(error instanceof Error)) return undefined;
  // Comes before the look at the cause and the own code, so a full disk is reported as such
  // whatever context was added around it.
  if (isDiskFull(error)) return DISK_FULL;
  // Goes to the end of the chain first. If `Code:GitFailed` is caused by `APIClient:Network`, the
  // result is `APIClient:Network`. If the cause has a code without a translation, that code is
  // dropped and the outer one is used.
  const innerCode = codeOfError(error.cause);
  if (textKeyOf(innerCode)) return innerCode;
  // The own code is returned even if it has no translation, so callers must not take a result as
  // proof that a text exists.
  return error instanceof AppError && error.code !== undefined ? errorKeyOf(error) : undefined;
}

function isDiskFull(error: Error): boolean {
  const { code, errcode } = error as { code?: unknown; errcode?: unknown };
  // File system errors have a string in `code`, SQLite errors a number in `errcode`. An exhausted
  // quota (`EDQUOT`) counts as a full disk too.
  return code === 'ENOSPC' || code === 'EDQUOT' || errcode === SQLITE_FULL;
}

function textKeyOf(code = ''): TranslationKey | undefined {
  // Covers the whole 5xx range by prefix: `API:HTTP:503` needs no entry in the table.
  if (code.startsWith('API:HTTP:5')) return 'errors:serviceFailing';
  // The table wins over the general text: 404 gives `errors:notFound`, while 409 has no entry and
  // gives `errors:requestRefused`.
  return texts[code] ?? (code.startsWith('API:HTTP:') ? 'errors:requestRefused' : undefined);
}
