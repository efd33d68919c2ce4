/*
 * Builds the errors for uploads that did not succeed, one function for each stage at which they
 * can stop: the check of the file, an earlier refusal, the form fields and the answer of the
 * storage. Most are an `UploadFailure`, which carries the error for the caller and, in `result`,
 * the same event in the form the telemetry takes.
 */
import { AppError, type AppErrorFields } from '#shared/errors/app-error.ts';
import type { FolderScanEntry } from '../scanning/contract.ts';
import type { StorageRefusal } from './cooldowns.ts';
import { type FileProblem, MAX_UPLOAD_BYTES, type UnsendableFile } from './file-check.ts';
import { isPolicyExpired } from './storage-errors.ts';
import type { UploadResult } from './telemetry.ts';
import type { StorageAnswer } from './transfer.ts';

const KIB = 1024;
const MIB = 1024 * KIB;

/** A failed upload, with the details for the statistics. */
export class UploadFailure extends AppError {
  readonly result: UploadResult;

  constructor(fields: AppErrorFields, result: Partial<UploadResult>) {
    super(fields);
    // The defaults describe an upload that never reached the storage. `result` is spread last and
    // overrides them, even where it holds an explicit undefined.
    this.result = { attempts: 0, statusCode: null, error: { message: this.message }, ...result };
  }
}

/**
 * Empty and too large files share one kind in the statistics; their error messages still tell them
 * apart.
 */
const errorKinds: Record<FileProblem, string> = {
  changed: 'unstable_file_changed',
  empty: 'integrity_failed',
  too_large: 'integrity_failed',
  unreadable: 'stat_failed',
};

export function unsendable(
  entry: FolderScanEntry,
  { problem, cause }: UnsendableFile,
  fileChangedRetryDelayMs?: number,
): UploadFailure {
  const fields = { ...describeProblem(entry, problem, cause), fileChangedRetryDelayMs };
  // Only a changed file is put off for later; the other problems count as failures.
  return new UploadFailure(fields, { errorKind: errorKinds[problem], deferred: problem === 'changed' });
}

function describeProblem(
  { path, size }: FolderScanEntry,
  problem: FileProblem,
  cause: unknown,
): AppErrorFields {
  switch (problem) {
    case 'changed':
      return { code: ['FileUploader', 'Integrity'], message: `File changed before upload: ${path}` };
    case 'empty':
      return { code: ['FileUploader', 'Integrity'], message: `Empty file (0 bytes): ${path}` };
    case 'too_large': {
      const message = `File too large for S3 upload: ${path} (${formatByteSize(size)})`;
      return { code: ['FileUploader', 'TooLarge'], message, path, size, maxSize: MAX_UPLOAD_BYTES };
    }
    case 'unreadable':
      // The message comes from the underlying error, so unlike the others it need not name the
      // path.
      return { code: 'FileUploader', message: AppError.from(cause).message, cause };
  }
}

/** Thrown before the upload starts, so it is not counted in the statistics. */
export function stillUnstable({ path }: FolderScanEntry, remainingMs: number): AppError {
  return new AppError({
    code: ['FileUploader', 'Integrity', 'UnstableCooldown'],
    message: `File upload deferred because file is unstable: ${path}`,
    path,
    fileChangedRetryDelayMs: remainingMs,
  });
}

export function refusedBefore({ path }: FolderScanEntry, { statusCode }: StorageRefusal): UploadFailure {
  const code = ['FileUploader', 'HttpError', statusCode, 'Cooldown'];
  const message = `S3 non-retryable upload failure cooldown: ${path}`;
  // Nothing is sent this time, so `attempts` stays 0 while the status is the one from the earlier
  // refusal.
  return new UploadFailure({ code, message }, { statusCode, errorKind: 's3_non_retryable_cooldown' });
}

export function invalidFields({ path }: FolderScanEntry): UploadFailure {
  const code = ['FileUploader', 'InvalidUploadFields'];
  return new UploadFailure(
    { code, message: `Invalid upload fields: ${path}` },
    { errorKind: 'invalid_upload_fields' },
  );
}

/**
 * Goes from the special case to the general one. An expired policy is also a 403 and must be
 * recognized first, or it would be reported as `http_403`; status 0 means that no answer came.
 */
export function refusedByStorage(
  { path }: FolderScanEntry,
  { statusCode, errorBody, networkCode, attempts }: StorageAnswer & { attempts: number },
): UploadFailure {
  const result = { attempts, statusCode, networkCode };
  // Without an answer `errorBody` holds the message of the network error, so `body` is not always
  // text from the storage.
  const context = { path, body: errorBody };
  if (isPolicyExpired(statusCode, errorBody)) {
    const code = ['FileUploader', 'PolicyExpired'];
    const message = `S3 policy expired: ${path}`;
    return new UploadFailure({ code, message, ...context }, { ...result, errorKind: 'policy_expired' });
  }
  if (statusCode === 0) {
    const cause = networkCode ?? 'Unknown';
    const code = ['FileUploader', 'NetworkError', cause];
    const message = `S3 network error: ${cause} for ${path}`;
    return new UploadFailure({ code, message, ...context }, { ...result, errorKind: 'network' });
  }
  const code = ['FileUploader', 'HttpError', statusCode];
  const message = `S3 upload failed: HTTP ${statusCode} for ${path}`;
  return new UploadFailure({ code, message, ...context }, { ...result, errorKind: `http_${statusCode}` });
}

/**
 * Counts in steps of 1024 and rounds to whole units, so 1536 bytes become 2KB. The unit is chosen
 * before rounding: one byte less than a MIB gives 1024KB.
 */
function formatByteSize(bytes: number): string {
  if (bytes < KIB) return `${bytes}B`;
  return bytes < MIB ? `${Math.round(bytes / KIB)}KB` : `${Math.round(bytes / MIB)}MB`;
}
