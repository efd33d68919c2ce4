import { existsSync } from 'node:fs';
import { copyFile, mkdir, readFile, rename, writeFile } from 'node:fs/promises';
import { dirname, join, resolve, sep } from 'node:path';
import { pathToFileURL } from 'node:url';
import { diagnosticChannels } from '#shared/diagnostics/event.ts';
import { sanitizeFileSegment } from '../export/bundle-files.ts';
import type {
  BundlePresignRequest,
  CollectionRequest,
  DiagnosticsUploadBackend,
  UserContext,
} from './backend.ts';

/** Simulates the service in a directory, to try out uploads. */
export function createMockUploadBackend(
  directory: string,
  now: () => number = Date.now,
): DiagnosticsUploadBackend {
  const pendingPath = join(directory, 'pending-request.json');
  const claimsDirectory = join(directory, 'claims');
  const uploadsDirectory = resolve(directory, 'uploads');
  const nowAsText = () => new Date(now()).toISOString();

  return {
    enabled: true,

    async fetchPendingRequest({ userId }) {
      if (!existsSync(pendingPath)) return undefined;
      const content: unknown = JSON.parse(await readFile(pendingPath, 'utf8'));
      const request = [content].flat().find((candidate) => isForUser(candidate, userId));
      return isValidCollectionRequest(request) ? request : undefined;
    },

    async claimRequest(requestId, idempotencyKey, { userId }) {
      const name = sanitizeFileSegment(requestId);
      await writeRecord(join(claimsDirectory, `${name}.json`), {
        requestId,
        idempotencyKey,
        userId,
        claimedAt: nowAsText(),
      });
      if (existsSync(pendingPath)) await rename(pendingPath, join(claimsDirectory, `${name}.pending.json`));
    },

    async presignUpload(request, context) {
      const prefix = sanitizeFileSegment(prefixOf(request, context));
      const targets = request.files.map(({ name }) => {
        const objectKey = `${prefix}/${sanitizeFileSegment(name)}`;
        return {
          fileName: name,
          objectKey,
          uploadUrl: pathToFileURL(join(uploadsDirectory, objectKey)).href,
        };
      });
      return { targets };
    },

    async uploadFile({ objectKey }, filePath) {
      const destination = resolve(uploadsDirectory, objectKey);
      if (!destination.startsWith(uploadsDirectory + sep)) throw new Error('invalid upload object key');
      await mkdir(dirname(destination), { recursive: true });
      await copyFile(filePath, destination);
    },

    async reportUploadResult(result, { userId }) {
      const path = join(directory, 'reports', `${sanitizeFileSegment(result.diagnosticRunId)}.json`);
      await writeRecord(path, { ...result, userId, reportedAt: nowAsText() });
    },

    async reportStatus(status) {
      const path = join(directory, 'status', `${now()}-${sanitizeFileSegment(status.state)}.json`);
      await writeRecord(path, { ...status, reportedAt: nowAsText() });
    },
  };
}

function isValidCollectionRequest(value: unknown): value is CollectionRequest {
  if (typeof value !== 'object' || value === null) return false;
  const request = value as Record<keyof CollectionRequest, unknown>;
  return (
    [request.requestId, request.expiresAt, request.reasonCode].every((field) => typeof field === 'string') &&
    request.mode === 'on-demand' &&
    Array.isArray(request.includeChannels) &&
    request.includeChannels.every((channel) => diagnosticChannels.includes(channel)) &&
    typeof request.sinceMinutes === 'number' &&
    typeof request.forceRollover === 'boolean'
  );
}

function isForUser(candidate: unknown, userId: string): boolean {
  if (typeof candidate !== 'object' || candidate === null) return false;
  return !('userId' in candidate) || String(candidate.userId) === userId;
}

function prefixOf(
  { uploadKind, requestId, diagnosticRunId }: BundlePresignRequest,
  { userId }: UserContext,
): string {
  return uploadKind === 'manual' && requestId
    ? `manual/request=${requestId}/user=${userId}`
    : `daily/user=${userId}/run=${diagnosticRunId}`;
}

async function writeRecord(path: string, record: object): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  await writeFile(path, `${JSON.stringify(record, null, 2)}\n`);
}
