import {
  jobFailuresAtom,
  md5ToDocumentAtom,
  pathToMd5Atom,
  syncablePathsAtom,
} from '#renderer/features/project/documents.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { TimeSlices } from '#shared/async/time-slices.ts';

/** Counts the documents that belong to files of the open folder, by state. */
export async function matchDocuments() {
  const slices = new TimeSlices();
  const hashes = pageStore.get(pathToMd5Atom);
  const documents = pageStore.get(md5ToDocumentAtom);
  const failures = pageStore.get(jobFailuresAtom);
  const completedIds = new Set<number>();
  let matchedDocumentCount = 0;
  let missingHashCount = 0;
  let missingDocumentCount = 0;
  let unfinishedCount = 0;
  let hasFailed = false;
  for (const path of pageStore.get(syncablePathsAtom)) {
    if (slices.isOver) await slices.next();
    // Failed files don't delay the notification.
    if (failures.has(path)) continue;
    const hash = hashes?.get(path);
    const document = documents?.get(hash ?? '');
    if (document) matchedDocumentCount += 1;
    else if (hash === undefined) missingHashCount += 1;
    else missingDocumentCount += 1;
    if (document?.status === 'COMPLETED') completedIds.add(document.documentId);
    else if (document?.status === 'FAILED') hasFailed = true;
    else unfinishedCount += 1;
  }
  const isReady = hashes !== null && documents !== null;
  return {
    matchState: hashes === null ? 'hash_map_unready' : 'ready',
    matchedDocumentCount,
    missingHashCount,
    missingDocumentCount,
    completedIds,
    hasFailed,
    hasPendingWork: !isReady || unfinishedCount > 0,
  };
}
