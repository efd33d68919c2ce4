import { atom } from 'jotai';
import { panelMapAtom } from '#renderer/features/panels/panels.ts';
import {
  areDocumentsAwaitedAtom,
  docIdToMd5Atom,
  md5ToPathsAtom,
  syncablePathsAtom,
} from '#renderer/features/project/documents.ts';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { pageStore } from '#renderer/shared/page-store.ts';

/** The current path of a cited document. Of several files with its content, it prefers an open one. */
export const citedPathAtom = atom((get) => {
  const pathsOf = get(citedPathsAtom);
  return (documentId: number): string | undefined => pathsOf(documentId)[0];
});

const citedPathsAtom = atom((get) => (documentId: number): readonly string[] => {
  const md5 = get(docIdToMd5Atom)?.get(documentId);
  const known = (md5 === undefined ? undefined : get(md5ToPathsAtom)?.get(md5)) ?? [];
  // The hashes of moved and deleted files are still known.
  const paths = known.filter((path) => get(syncablePathsAtom).has(path));
  const open = paths.find((path) => get(panelMapAtom).has(path));
  return open === undefined ? paths : [open, ...paths.filter((path) => path !== open)];
});

/** If the service's list of documents can't be loaded, the stored passage can still be shown. */
const KNOWN_WITHIN_MS = 15_000;

/** The same, but only if the file has not changed since its folder was last scanned. */
export async function findCitedPath(documentId: number): Promise<string | undefined> {
  await untilDocumentsAreKnown();
  const projectId = pageStore.get(projectIdAtom);
  const md5 = pageStore.get(docIdToMd5Atom)?.get(documentId);
  for (const path of pageStore.get(citedPathsAtom)(documentId)) {
    if (projectId === null || md5 === undefined) return path;
    const answer = await window.torvan.docSync.hasContent(projectId, path, md5);
    if (!answer.ok || answer.data) return path;
  }
  return undefined;
}

async function untilDocumentsAreKnown(): Promise<void> {
  const limit = AbortSignal.timeout(KNOWN_WITHIN_MS);
  // The documents may be awaited again by the time that this goes on.
  while (pageStore.get(areDocumentsAwaitedAtom) && !limit.aborted) {
    const { promise, resolve } = Promise.withResolvers<void>();
    const stop = pageStore.sub(areDocumentsAwaitedAtom, resolve);
    limit.addEventListener('abort', () => resolve());
    await promise;
    stop();
  }
}
