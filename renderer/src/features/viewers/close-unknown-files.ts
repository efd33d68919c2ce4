import { closePanel, panelMapAtom } from '#renderer/features/panels/panels.ts';
import {
  fileTreeAtom,
  invalidFilesAtom,
  pathToMd5Atom,
  syncablePathsAtom,
} from '#renderer/features/project/documents.ts';
import { pageStore } from '#renderer/shared/page-store.ts';

/**
 * Closes files that the open folder doesn't have. Most of them were open when the application ended, and are gone
 * since. Those that are still being read stay, and so does a document whose file is deleted before its reader's eyes.
 */
export function closeUnknownFiles(): () => void {
  const check = () => {
    if (pageStore.get(fileTreeAtom) === null) return;
    const present = pageStore.get(syncablePathsAtom);
    const read = pageStore.get(pathToMd5Atom);
    const isInvalid = (path: string) =>
      pageStore.get(invalidFilesAtom)?.some(({ filePath }) => filePath === path);
    for (const panel of pageStore.get(panelMapAtom).values()) {
      if (panel.type !== 'file' || present.has(panel.filePath) || read?.has(panel.filePath)) continue;
      if (isInvalid(panel.filePath)) continue;
      closePanel(panel.id);
    }
  };
  const stops = [pageStore.sub(fileTreeAtom, check), pageStore.sub(panelMapAtom, check)];
  return () => stops.forEach((stop) => void stop());
}
