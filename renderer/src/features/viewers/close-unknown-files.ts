import { closePanel, panelMapAtom } from '#renderer/features/panels/panels.ts';
import {
  fileTreeAtom,
  invalidFilesAtom,
  pathToMd5Atom,
  syncablePathsAtom,
} from '#renderer/features/project/documents.ts';
import { isOutsideScopeAtom } from '#renderer/features/project/scope-groups.ts';
import { joinStops } from '#renderer/shared/join-stops.ts';
import { pageStore } from '#renderer/shared/page-store.ts';

/**
 * Closes files that the open folder doesn't have. Most were open when the application ended and have been deleted
 * since. Files that are still loading stay open, and so does a document whose file is deleted while it is shown.
 */
export function closeUnknownFiles(): () => void {
  const check = () => {
    for (const panel of pageStore.get(panelMapAtom).values()) {
      if (panel.type === 'file' && isUnknownFile(panel.filePath)) closePanel(panel.id);
    }
  };
  const stops = [pageStore.sub(fileTreeAtom, check), pageStore.sub(panelMapAtom, check)];
  return joinStops(stops);
}

/** Whether the open folder has no such file. False as long as the folder isn't read completely. */
export function isUnknownFile(path: string): boolean {
  if (pageStore.get(fileTreeAtom) === null || pageStore.get(isOutsideScopeAtom)(path)) return false;
  if (pageStore.get(syncablePathsAtom).has(path) || pageStore.get(pathToMd5Atom)?.has(path)) return false;
  return !pageStore.get(invalidFilesAtom)?.some(({ filePath }) => filePath === path);
}
