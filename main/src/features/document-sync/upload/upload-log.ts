import { diagnosticsRuntimeLimits as limits } from '#shared/diagnostics/limits.ts';
import { docSyncLog } from '../log/doc-sync-log.ts';
import { extensionOf, fileNameOf, sizeBucket } from '../log/values.ts';
import type { FolderScanEntry } from '../scanning/contract.ts';
import type { StorageRefusal } from './cooldowns.ts';
import type { UploadWindowReport } from './pace/limiter.ts';
import { classifyStorageError, isSuccess, type StorageErrorDocument } from './storage-errors.ts';
import type { StorageAnswer } from './transfer.ts';

const log = docSyncLog('upload', 'file-uploader');

export function logWindow(payload: UploadWindowReport): void {
  log.info('file_upload_adaptive_window', payload);
}

export function logTransfer(
  entry: FolderScanEntry,
  { statusCode, errorBody, networkCode, isRetryable }: StorageAnswer,
  details: { durationMs: number; errorKind?: string },
): void {
  const [level, event] = isSuccess(statusCode)
    ? (['info', 'file_upload_finished'] as const)
    : (['warn', 'file_upload_failed'] as const);
  const storage = describeStorageError(classifyStorageError(errorBody));
  const answer = { statusCode, networkCode, errorBody, retryable: isRetryable };
  log[level](event, { ...describeFile(entry), ...answer, ...details, ...storage });
}

export function logRefusedBefore(
  entry: FolderScanEntry,
  { statusCode, document, expiresAt }: StorageRefusal,
): void {
  log.warn('file_upload_failed', {
    ...describeFile(entry),
    statusCode,
    durationMs: 0,
    errorKind: 's3_non_retryable_cooldown',
    retryable: false,
    ...describeStorageError(document),
    cooldownRemainingMs: expiresAt - performance.now(),
  });
}

export function logDeferral(
  entry: FolderScanEntry,
  reason: 'unstable_cooldown' | 'file_changed_before_upload',
  consecutiveCount: number,
  cooldownRemainingMs?: number,
): void {
  log.warn('file_upload_deferred_unstable', {
    ...describeFile(entry),
    reason,
    consecutiveCount,
    threshold: limits.documentSyncUploadUnstableFailureThreshold,
    windowMs: limits.documentSyncUploadUnstableFailureWindowMs,
    cooldownMs: limits.documentSyncUploadUnstableCooldownMs,
    cooldownRemainingMs,
  });
}

function describeFile({ path, size }: FolderScanEntry) {
  return { name: fileNameOf(path), extension: extensionOf(path), bucket: sizeBucket(size), bytes: size };
}

function describeStorageError({ code, message, requestId }: StorageErrorDocument = {}) {
  return { s3Code: code, s3Message: message, s3RequestId: requestId };
}
