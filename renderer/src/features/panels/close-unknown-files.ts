import { isLocalSyncingAtom, pathToMd5Atom } from '#renderer/features/project/documents.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { closePanel, panelMapAtom } from './panels.ts';

/** Files that were open when the folder was left: their hashes come only as the folder is read again. */
const awaitedPaths = new Set<string>();

export function awaitFiles(paths: Iterable<string>): void {
  for (const path of paths) awaitedPaths.add(path);
}

/** A file without a content hash cannot be shown: it is gone, or about to be read anew. */
export function closeUnknownFiles(): () => void {
  const check = () => {
    const known = pageStore.get(pathToMd5Atom);
    if (!known) return;
    for (const { id, type, filePath } of pageStore.get(panelMapAtom).values()) {
      if (type !== 'file' || filePath === undefined) continue;
      if (known.has(filePath)) awaitedPaths.delete(filePath);
      else if (!awaitedPaths.has(filePath)) closePanel(id);
    }
  };
  const endWaiting = () => {
    if (pageStore.get(isLocalSyncingAtom)) return;
    awaitedPaths.clear();
    check();
  };
  const stops = [
    pageStore.sub(pathToMd5Atom, check),
    pageStore.sub(panelMapAtom, check),
    pageStore.sub(isLocalSyncingAtom, endWaiting),
  ];
  return () => stops.forEach((stop) => void stop());
}
