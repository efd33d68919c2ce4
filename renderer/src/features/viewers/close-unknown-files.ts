import { closePanel, panelMapAtom } from '#renderer/features/panels/panels.ts';
import { isLocalSyncingAtom, pathToMd5Atom } from '#renderer/features/project/documents.ts';
import { pageStore } from '#renderer/shared/page-store.ts';

/** Files that were open when the folder was left: their hashes come only as the folder is read again. */
const awaitedPaths = new Set<string>();

export function awaitFile(path: string): void {
  awaitedPaths.add(path);
}

/** A file without a content hash cannot be shown: it is gone, or about to be read anew. */
export function closeUnknownFiles(): () => void {
  const check = () => {
    const known = pageStore.get(pathToMd5Atom);
    if (!known) return;
    for (const panel of pageStore.get(panelMapAtom).values()) {
      if (panel.type !== 'file') continue;
      if (known.has(panel.filePath)) awaitedPaths.delete(panel.filePath);
      else if (!awaitedPaths.has(panel.filePath)) closePanel(panel.id);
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
