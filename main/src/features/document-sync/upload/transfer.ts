/*
 * Sends one file to the storage and repeats the attempt while the failure looks transient.
 * `attemptTransfer` turns both answers and network errors into a `StorageAnswer`, so the loop has
 * a single flag to look at. A refusal is returned, not thrown, and the caller has to check the
 * status.
 */
import { messageOf } from '#shared/errors/describe-error.ts';
import { pause } from '../../../core/async/pause.ts';
import { backoffDelayMs } from '../../../core/async/retry.ts';
import { networkCodeOf } from '../../../core/net/network-code.ts';
import type { ProxiedConnections } from '../../../core/net/proxied-connections.ts';
import { UnsendableFile } from './file-check.ts';
import { type MultipartUpload, postMultipartFile, type UploadOutcome } from './multipart.ts';
import { isRetryableNetworkCode, isRetryableStorageFailure, isSuccess } from './storage-errors.ts';

const MAX_RETRIES = 3;
const RETRY_DELAY = { initialDelayMs: 1000, maxDelayMs: 10_000 };

/** The result of the last attempt; the status is 0 without an answer. */
export interface StorageAnswer extends UploadOutcome {
  networkCode?: string;
  isRetryable: boolean;
}

/** Uploads a file, with retries for transient errors. Throws only if the file itself can't be sent. */
export async function transferFile(
  upload: MultipartUpload,
  connections: ProxiedConnections,
): Promise<StorageAnswer & { attempts: number }> {
  for (let attempts = 1; ; attempts++) {
    const answer = await attemptTransfer(upload, connections);
    // The first attempt is not a retry, so a file is sent at most 4 times. The last answer is
    // returned even if it is still retryable.
    if (!answer.isRetryable || attempts > MAX_RETRIES) return { ...answer, attempts };
    await pause(backoffDelayMs(attempts - 1, RETRY_DELAY), upload.signal);
  }
}

async function attemptTransfer(
  upload: MultipartUpload,
  connections: ProxiedConnections,
): Promise<StorageAnswer> {
  try {
    const outcome = await connections.send(upload.url, (agent) => postMultipartFile({ ...upload, agent }));
    const { statusCode, errorBody } = outcome;
    const isRetryable = !isSuccess(statusCode) && isRetryableStorageFailure(statusCode, errorBody);
    return { ...outcome, isRetryable };
  } catch (error) {
    // Comes first so that an aborted upload ends with the reason of the signal and is not taken
    // for a network error.
    upload.signal?.throwIfAborted();
    // Another attempt cannot mend a problem with the file itself, so this leaves the loop.
    if (error instanceof UnsendableFile) throw error;
    return {
      statusCode: 0,
      errorBody: messageOf(error),
      networkCode: networkCodeOf(error),
      isRetryable: isRetryableNetworkCode(error),
    };
  }
}
