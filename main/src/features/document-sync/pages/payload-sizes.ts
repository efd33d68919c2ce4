import type { FileTreeEntry } from '#shared/ipc/namespaces/doc-sync.ts';
import type { RegisteredDocument } from '../server/client.ts';
import type { JobProgress } from './senders.ts';

/** Rough counts for the log: two bytes a character and something for what is around them. */

const BASE = 32;

export function bytesOfTree(entries: readonly FileTreeEntry[]): number {
  return sum(entries, ({ path, errorKey, errorParams }) => {
    const error = errorKey ? 2 * errorKey.length + 16 : 0;
    const params = errorParams ? 2 * JSON.stringify(errorParams).length : 0;
    return 2 * path.length + 32 + error + params;
  });
}

export function measureProgress({ updates, removals }: JobProgress) {
  const { updateCount, approxPayloadBytes } = measureHashes(updates);
  const removalBytes = sum(removals, (path) => 2 * path.length + 8) - BASE;
  return {
    updateCount,
    removalCount: removals.size,
    approxPayloadBytes: approxPayloadBytes + removalBytes,
  };
}

export function measureHashes(textByPath: Readonly<Record<string, string>>) {
  let updateCount = 0;
  let approxPayloadBytes = BASE;
  for (const path in textByPath) {
    updateCount++;
    approxPayloadBytes += 2 * (path.length + (textByPath[path]?.length ?? 0)) + 8;
  }
  return { updateCount, approxPayloadBytes };
}

export function bytesOfDocuments(documents: readonly RegisteredDocument[]): number {
  return sum(
    documents,
    ({ documentId, hash, status }) => 96 + `${documentId}`.length + 2 * (hash.length + status.length),
  );
}

function sum<Item>(items: Iterable<Item>, bytesOf: (item: Item) => number): number {
  let bytes = BASE;
  for (const item of items) bytes += bytesOf(item);
  return bytes;
}
