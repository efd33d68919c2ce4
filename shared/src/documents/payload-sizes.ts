import type { FileTreeEntry, JobStage, ProjectDocument } from '../ipc/namespaces/doc-sync.ts';

/** Rough estimates for the log: two bytes per character plus overhead. */

const BASE = 32;
const HASH_LENGTH = 32;

export function bytesOfTree(entries: Iterable<FileTreeEntry>): number {
  return sum(entries, ({ path, errorKey, errorParams }) => {
    const error = errorKey ? 2 * errorKey.length + 16 : 0;
    const params = errorParams ? 2 * JSON.stringify(errorParams).length : 0;
    return 2 * path.length + 32 + error + params;
  });
}

export function bytesOfHashes(hashes: Iterable<[path: string, hash: string]>): number {
  return sum(hashes, ([path, hash]) => 2 * (path.length + hash.length) + 8);
}

export function bytesOfProgress(
  updates: Iterable<[path: string, stage: JobStage]>,
  removals: Iterable<string>,
): number {
  const removed = sum(removals, (path) => 2 * path.length + 8) - BASE;
  return sum(updates, ([path, stage]) => 2 * (path.length + stage.length) + 8) + removed;
}

export function bytesOfDocuments(
  documents: Iterable<Pick<ProjectDocument, 'documentId' | 'status'>>,
): number {
  return sum(
    documents,
    ({ documentId, status }) => 96 + `${documentId}`.length + 2 * (HASH_LENGTH + status.length),
  );
}

function sum<Item>(items: Iterable<Item>, bytesOf: (item: Item) => number): number {
  let bytes = BASE;
  for (const item of items) bytes += bytesOf(item);
  return bytes;
}
