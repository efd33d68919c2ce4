import { asType, type Panel, panelMapAtom, replacePanel } from '#renderer/features/panels/panels.ts';
import { pathToMd5Atom, syncablePathsAtom } from '#renderer/features/project/documents.ts';
import { scopeGroupModeEnabledAtom } from '#renderer/features/project/scope-groups.ts';
import { joinStops } from '#renderer/shared/join-stops.ts';
import { pageStore } from '#renderer/shared/page-store.ts';

/** An open document goes on under the new name when its file is renamed or moved within the folder. */
export function followRenamedFiles(): () => void {
  let known = pageStore.get(syncablePathsAtom);
  /** By the former path of an open file: what came at the moment when it went. */
  const candidates = new Map<string, readonly string[]>();

  const compare = () => {
    const before = known;
    known = pageStore.get(syncablePathsAtom);
    for (const path of candidates.keys()) if (known.has(path)) candidates.delete(path);
    // Another group holds other files, and says nothing of those that it lacks.
    if (pageStore.get(scopeGroupModeEnabledAtom)) return;
    const gone = openFiles().filter(({ filePath }) => before.has(filePath) && !known.has(filePath));
    if (gone.length === 0) return;
    const added = [...known].filter((path) => !before.has(path));
    for (const { filePath } of gone) candidates.set(filePath, added);
    follow();
  };
  /** The content of a new file is known a little later. */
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
