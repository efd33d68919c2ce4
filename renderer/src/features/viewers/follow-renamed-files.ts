import { asType, type Panel, panelMapAtom, replacePanel } from '#renderer/features/panels/panels.ts';
import { pathToMd5Atom, syncablePathsAtom } from '#renderer/features/project/documents.ts';
import { scopeGroupModeEnabledAtom } from '#renderer/features/project/scope-groups.ts';
import { joinStops } from '#renderer/shared/join-stops.ts';
import { pageStore } from '#renderer/shared/page-store.ts';

/** Keeps documents open when their files are renamed or moved within the folder. */
export function followRenamedFiles(): () => void {
  let known = pageStore.get(syncablePathsAtom);
  /** The files that appeared when an open file disappeared, by the path of the latter. */
  const candidates = new Map<string, readonly string[]>();

  const compare = () => {
    const before = known;
    known = pageStore.get(syncablePathsAtom);
    for (const path of candidates.keys()) if (known.has(path)) candidates.delete(path);
    // A scope group has only some of the files, so a missing file needn't have been moved.
    if (pageStore.get(scopeGroupModeEnabledAtom)) return;
    const gone = openFiles().filter(({ filePath }) => before.has(filePath) && !known.has(filePath));
    if (gone.length === 0) return;
    const added = [...known].filter((path) => !before.has(path));
    for (const { filePath } of gone) candidates.set(filePath, added);
    follow();
  };
  /** Waits for the hash of a new file, which comes a little later. */
  const follow = () => {
    if (candidates.size === 0) return;
    const hashes = pageStore.get(pathToMd5Atom);
    for (const panel of openFiles()) {
      const content = hashes?.get(panel.filePath);
      const filePath =
        content && candidates.get(panel.filePath)?.find((path) => hashes?.get(path) === content);
      if (!filePath) continue;
      candidates.delete(panel.filePath);
      replacePanel(panel.id, { ...panel, id: filePath, filePath });
    }
  };
  return joinStops([pageStore.sub(syncablePathsAtom, compare), pageStore.sub(pathToMd5Atom, follow)]);
}

function openFiles(): Panel<'file'>[] {
  return [...pageStore.get(panelMapAtom).values()].flatMap((panel) => asType('file', panel) ?? []);
}
