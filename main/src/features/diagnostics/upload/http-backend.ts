import { readFile, stat } from 'node:fs/promises';
import { diagnosticChannels } from '#shared/diagnostics/event.ts';
import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import {
  CollectionRequestAnswer,
  CompleteUploadAnswer,
  type CompleteUploadRequest,
  PresignAnswer,
  type PresignRequest,
} from '#shared/service-api/diagnostics.ts';
import { sanitizeFileSegment } from '../export/bundle-files.ts';
import { diagnosticsStorageLimits } from '../storage-limits.ts';
import type { CollectionRequest, DiagnosticsUploadBackend, UserContext } from './backend.ts';

export interface HttpUploadBackendOptions {
  /** An API client with the session of the user. */
  client: {
    get(path: string): Promise<unknown>;
    post(path: string, body: unknown): Promise<unknown>;
  };
  /** Uploads files to presigned addresses. */
  fetch(url: string, init: RequestInit): Promise<Response>;
  now?: () => number;
}

const COLLECTION_REQUEST_PATH = '/core/diagnostics/collection-request';
const PRESIGN_PATH = '/core/diagnostics/uploads/presign';
const COMPLETE_PATH = '/core/diagnostics/uploads/complete';

export function createHttpUploadBackend({
  client,
  fetch,
  now = Date.now,
}: HttpUploadBackendOptions): DiagnosticsUploadBackend {
  // The service only answers yes or no, so the request id is created here and kept until the upload succeeds.
  let pending: CollectionRequest | undefined;

  return {
    enabled: true,

    async fetchPendingRequest(context) {
      const { shouldCollect } = CollectionRequestAnswer.parse(await client.get(COLLECTION_REQUEST_PATH));
      if (!shouldCollect) pending = undefined;
      else if (!pending || Date.parse(pending.expiresAt) <= now()) {
        pending = createSyntheticCollectionRequest(context, now());
      }
      return pending;
    },

    async claimRequest() {},

    async presignUpload({ uploadKind, localDate, localTime = null, files }) {
      const request: PresignRequest = {
        uploadKind,
        localDate,
        localTime,
        files: files.map(({ name, bytes }) => ({ name, bytes })),
      };
      return PresignAnswer.parse(await client.post(PRESIGN_PATH, request));
    },

    async uploadFile({ uploadUrl }, filePath) {
      const { size } = await stat(filePath);
      if (size > diagnosticsStorageLimits.uploadFileMaxBytes) {
        throw new Error(`diagnostic upload file too large: ${size}`);
      }
      const { ok, status } = await fetch(uploadUrl, { method: 'PUT', body: await readFile(filePath) });
      if (!ok) throw new Error(`presigned upload failed: ${status}`);
    },

    async reportUploadResult(result) {
      if (result.state !== 'uploaded') return;
      const { uploadKind, uploadPrefix, requestId } = result;
      if (!uploadPrefix) throw new Error('diagnostic uploadPrefix missing');
      const request: CompleteUploadRequest = { uploadKind, uploadPrefix };
      const { ok, error } = CompleteUploadAnswer.parse(await client.post(COMPLETE_PATH, request));
      if (!ok) throw new Error(error || 'diagnostic upload complete failed');
      if (pending?.requestId === requestId) pending = undefined;
    },
  };
}

/** The service gives no time range, so the last day is exported. */
function createSyntheticCollectionRequest({ userId }: UserContext, now: number): CollectionRequest {
  return {
    requestId: `remote-${sanitizeFileSegment(userId)}-${now}`,
    expiresAt: new Date(now + diagnosticsRuntimeLimits.collectionRequestSyntheticExpiresMs).toISOString(),
    reasonCode: 'remote-collection-request',
    mode: 'on-demand',
    includeChannels: diagnosticChannels,
    sinceMinutes: diagnosticsRuntimeLimits.collectionRequestDefaultSinceMinutes,
    forceRollover: false,
  };
}
