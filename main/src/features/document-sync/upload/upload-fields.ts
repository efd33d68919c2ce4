import { toOrderedCounts } from '../../../core/diagnostics/counts.ts';
import { docSyncLog } from '../log/doc-sync-log.ts';
import { fileNameOf } from '../log/values.ts';
import type { FolderScanEntry } from '../scanning/contract.ts';
import type { UploadTicket } from '../server/client.ts';

const log = docSyncLog('upload', 'file-uploader');

/** The service gives them as they come; a form has room for texts only. */
export function hasInvalidFields({ path, size }: FolderScanEntry, ticket: UploadTicket): boolean {
  const fields: unknown = ticket.fields;
  const type = fields === null ? 'null' : Array.isArray(fields) ? 'array' : typeof fields;
  const entries = type === 'object' ? Object.entries(fields as object) : [];
  const invalidKeys =
    type === 'object'
      ? entries.filter(([, value]) => typeof value !== 'string').map(([key]) => key)
      : ['upload_fields'];
  if (invalidKeys.length === 0) return false;
  log.warn('invalid_upload_fields', {
    documentCount: 1,
    name: fileNameOf(path),
    bytes: size,
    fieldKeys: entries.map(([key]) => key),
    fieldTypeCounts:
      type === 'object' ? toOrderedCounts(entries.map(([, value]) => typeof value)) : { [type]: 1 },
    nonStringFieldKeys: invalidKeys,
  });
  return true;
}
