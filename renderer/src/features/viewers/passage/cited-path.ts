import { atom } from 'jotai';
import { panelMapAtom } from '#renderer/features/panels/panels.ts';
import { docIdToMd5Atom, md5ToPathsAtom, syncablePathsAtom } from '#renderer/features/project/documents.ts';

/** Tells where a cited document lies now; of several files with its content, one that is open already. */
export const citedPathAtom = atom((get) => (documentId: number): string | undefined => {
  const md5 = get(docIdToMd5Atom)?.get(documentId);
  const known = (md5 === undefined ? undefined : get(md5ToPathsAtom)?.get(md5)) ?? [];
  // Files that were moved or deleted keep their hashes.
  const paths = known.filter((path) => get(syncablePathsAtom).has(path));
  return paths.find((path) => get(panelMapAtom).has(path)) ?? paths[0];
});
