import { AppError, codePartsOf } from '#shared/errors/app-error.ts';
import { classifyStorageError, WRONG_HASH } from '../upload/storage-errors.ts';
import { summarizeCause } from './failure-cause.ts';
import type { FailedJob, PostponedJob } from './job-result.ts';

type ErrorKey = Pick<FailedJob, 'errorKey' | 'errorParams'>;

const CHANGED_WHILE_HASHED = ['StatSizeMismatch', 'StatMtimeMismatch', 'BytesReadMismatch'];
const GONE = ['ENOENT', 'ENOTDIR'];
/** Windows reports much of what goes wrong with network drives and cloud folders as unknown. */
const BUSY = [
  ...['EBUSY', 'EAGAIN', 'EDEADLK', 'ECANCELED', 'EIO', 'ETIMEDOUT', 'UNKNOWN'],
  ...['EHOSTDOWN', 'EHOSTUNREACH', 'ENETDOWN', 'ENETUNREACH', 'ENOTCONN', 'ESTALE'],
];
const NO_ANSWER = ['Network', 'NetworkError', 'Timeout', 'Body'];

/** Whether the service has the content already. */
export function isAlreadyProcessed(error: unknown): boolean {
  const [area, kind] = codesOf(error);
  return area === 'UploadTicket' && kind === 'AlreadyProcessed';
}

/** Whether the file is there, but its content can't be read. */
export function isLocked(error: unknown): boolean {
  const [area, kind] = codesOf(error);
  return area === 'Hash' && kind === 'ComputeError';
}

/** Whether a new ticket would help. */
export function isTicketExpired(error: unknown): boolean {
  const [area, kind] = codesOf(error);
  return area === 'FileUploader' && kind === 'PolicyExpired';
}

/** Maps an error to the result of the file's job. */
export function mapJobError(path: string, error: unknown): PostponedJob | FailedJob {
  const codes = codesOf(error);
  const [area, kind = ''] = codes;
  if (area === 'UploadTicket' && kind === 'Exclusive') return postpone(path, 'exclusive', error);
  if (area === 'FileUploader' && kind === 'Integrity') return postpone(path, 'changed', error);
  if (area === 'Hash' && CHANGED_WHILE_HASHED.includes(kind)) return postpone(path, 'changed', error);
  return {
    tag: 'Failed',
    path,
    ...toErrorKey(error),
    cause: summarizeCause(error, path),
    isTransient: isTransient(codes),
    isGone: GONE.includes(systemCodeOf(error)),
    isBusy: BUSY.includes(systemCodeOf(error)),
    isHashWrong: isHashWrong(error),
  };
}

function isHashWrong(error: unknown): boolean {
  const body = error instanceof AppError && typeof error.meta.body === 'string' ? error.meta.body : undefined;
  return classifyStorageError(body)?.code === WRONG_HASH;
}

/** The text that tells people why a file failed. */
function toErrorKey(error: unknown): ErrorKey {
  if (!(error instanceof AppError)) {
    return {
      errorKey: 'Unknown',
      errorParams: { code: error instanceof Error ? error.name : String(error) },
    };
  }
  const codes = codesOf(error);
  const [area, kind] = codes;
  if (statusIn(codes) === 507) return { errorKey: 'ServerStorageInsufficient' };
  switch (area) {
    case 'Hash':
      return { errorKey: kind === 'ComputeError' ? 'HashComputeError' : 'HashFatal' };
    case 'FileUploader':
      return { errorKey: 'UploadFailed' };
    case 'UploadTicket': {
      if (kind !== 'Rejected') return { errorKey: 'TicketFailed' };
      return {
        errorKey: 'TicketRejected',
        errorParams: { code: `${error.meta.serverErrorCode ?? 'Rejected'}` },
      };
    }
    case 'ServerClient':
      return { errorKey: 'ServerError' };
    default:
      return { errorKey: 'Unknown', errorParams: { code: codes.join('.') } };
  }
}

function postpone(path: string, reason: PostponedJob['reason'], error: unknown): PostponedJob {
  const delay = error instanceof AppError ? Number(error.meta.fileChangedRetryDelayMs) : 0;
  return {
    tag: 'FileChanged',
    path,
    reason,
    ...(Number.isFinite(delay) && delay > 0 && { retryDelayMs: delay }),
  };
}

/** Whether the service or the way to it was in trouble, which says nothing about the file. */
function isTransient(codes: readonly string[]): boolean {
  const caller = codes.findIndex((code) => code === 'ServerClient' || code === 'FileUploader');
  if (caller !== -1 && NO_ANSWER.includes(codes[caller + 1] ?? '')) return true;
  const status = statusIn(codes);
  return status === 429 || (status >= 500 && status !== 507);
}

/** What the service or its storage has answered; 0 when an error has another reason. */
function statusIn(codes: readonly string[]): number {
  const refusal = codes.findIndex((code) => code === 'Http' || code === 'HttpError');
  return refusal === -1 ? 0 : Number(codes[refusal + 1]);
}

/** Of an error that reading the file has caused. */
function systemCodeOf(error: unknown): string {
  if (!(error instanceof AppError)) return '';
  const { code } = Object(error.cause) as NodeJS.ErrnoException;
  return `${error.meta.systemCode ?? code}`;
}

function codesOf(error: unknown): string[] {
  return error instanceof AppError ? codePartsOf(error.code).map(String) : [];
}
