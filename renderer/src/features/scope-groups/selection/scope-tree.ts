import type { FileTreeNode, FolderNode } from '#renderer/features/project/documents.ts';
import { WHOLE_PROJECT } from '#renderer/features/project/scope-groups.ts';
import { parentPath } from '#renderer/shared/paths.ts';

interface ScopeTreeOptions {
  fileTree: readonly FileTreeNode[];
  projectName: string;
}

/** The project with all that is in it, so that it can be chosen as a whole. */
export function buildScopeTree({ fileTree, projectName }: ScopeTreeOptions): readonly [FolderNode] {
  return [
    { name: projectName, path: WHOLE_PROJECT, isDirectory: true, isAccessible: true, children: fileTree },
  ];
}

/** How many documents each folder holds, at any depth. It has every folder of the tree. */
export function documentCountsByFolder(tree: readonly FileTreeNode[]): ReadonlyMap<string, number> {
  const counts = new Map<string, number>();
  const folders: FolderNode[] = [];
  const isFolder = (node: FileTreeNode) => node.isDirectory;
  const waiting = tree.filter(isFolder);
  for (let folder = waiting.pop(); folder; folder = waiting.pop()) {
    folders.push(folder);
    for (const child of folder.children) if (child.isDirectory) waiting.push(child);
  }
  // Every folder comes after the one that it is in: so the other way round its own are counted already.
  for (const { path, children } of folders.reverse()) {
    let count = 0;
    for (const child of children) {
      count += child.isDirectory ? (counts.get(child.path) ?? 0) : Number(child.isValid);
    }
    counts.set(path, count);
  }
  return counts;
}

/** The folders around a path, from the inside out; the last is the project itself. */
export function* foldersAround(path: string): Generator<string> {
  if (path === WHOLE_PROJECT) return;
  for (let parent = parentPath(path); parent !== undefined; parent = parentPath(parent)) yield parent;
  yield WHOLE_PROJECT;
}

export function isCoveredBySelectedAncestor(path: string, selected: ReadonlySet<string>): boolean {
  return foldersAround(path).some((folder) => selected.has(folder));
}

/** The folders that are not chosen themselves but hold one that is. */
export function foldersAroundSelected(selected: ReadonlySet<string>): ReadonlySet<string> {
  return new Set([...selected].flatMap((path) => [...foldersAround(path)]));
}

/** How the box of a folder stands. */
export interface FolderTick {
  ticked: boolean | 'mixed';
  /** A folder around it is ticked, and stands for it. */
  isCovered: boolean;
}

export function ticksOf(selected: ReadonlySet<string>): (folderPath: string) => FolderTick {
  const around = foldersAroundSelected(selected);
  return (path) => {
    const isCovered = isCoveredBySelectedAncestor(path, selected);
    return { isCovered, ticked: isCovered || selected.has(path) || (around.has(path) && 'mixed') };
  };
}

interface FolderToggle {
  folderPath: string;
  selectedFolderPaths: ReadonlySet<string>;
}

/** No chosen folder lies in another one. */
export function toggleFolderSelection({
  folderPath,
  selectedFolderPaths,
}: FolderToggle): ReadonlySet<string> {
  if (isCoveredBySelectedAncestor(folderPath, selectedFolderPaths)) return selectedFolderPaths;
  const others = [...selectedFolderPaths].filter(
    (path) => path !== folderPath && !foldersAround(path).some((folder) => folder === folderPath),
  );
  return new Set(selectedFolderPaths.has(folderPath) ? others : [...others, folderPath]);
}

export function selectedDocumentCount(
  selected: ReadonlySet<string>,
  counts: ReadonlyMap<string, number>,
): number {
  return [...selected].reduce((sum, path) => sum + (counts.get(path) ?? 0), 0);
}
