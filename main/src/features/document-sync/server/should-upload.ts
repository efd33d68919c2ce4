import type { DocumentStatus } from '#shared/service-api/documents.ts';
import type { RegisteredDocument } from './client.ts';

const statusByHash = new WeakMap<readonly RegisteredDocument[], Map<string, DocumentStatus>>();

/** Whether a content must be uploaded. A pending document is registered, but its content never arrived. */
export function shouldUpload(hash: string, documents: readonly RegisteredDocument[]): boolean {
  const statuses = statusByHash.get(documents) ?? indexStatuses(documents);
  const status = statuses.get(hash);
  return status === undefined || status === 'PENDING';
}

/** Of several documents with one hash the first counts. */
function indexStatuses(documents: readonly RegisteredDocument[]): Map<string, DocumentStatus> {
  const statuses = new Map<string, DocumentStatus>();
  for (const { hash, status } of documents) if (!statuses.has(hash)) statuses.set(hash, status);
  statusByHash.set(documents, statuses);
  return statuses;
}
