import type { FileTreeNode, FolderNode } from '#renderer/features/project/documents.ts';
import { baseName, parentPath } from '#renderer/shared/paths.ts';
import { sortInSlices } from '#renderer/shared/sort-in-slices.ts';
import { TimeSlices } from '#shared/async/time-slices.ts';
import type { FileTreeEntry } from '#shared/ipc/namespaces/doc-sync.ts';

interface GrowingFolder extends FolderNode {
  children: FileTreeNode[];
}

/** As file managers do, which put the tenth chapter behind the second. */
const { compare: compareNames } = new Intl.Collator(undefined, { numeric: true });

/**
 * The folders and files at the top level, with all that is in them. Folders that no entry names are there
 * because of their files. A large tree takes several turns of the page.
 */
export async function buildFileTreeFromEntries(
  entries: readonly FileTreeEntry[],
): Promise<readonly FileTreeNode[]> {
  const slices = new TimeSlices();
  const top: GrowingFolder = { name: '', path: '', isDirectory: true, isAccessible: true, children: [] };
  const folders = new Map([['', top]]);

  const folderAt = (path: string): GrowingFolder => {
    const known = folders.get(path);
    if (known) return known;
    const folder = { ...top, name: baseName(path), path, children: [] };
    folders.set(path, folder);
    parentOf(path).children.push(folder);
    return folder;
  };
  const parentOf = (path: string) => folderAt(parentPath(path) ?? '');

  for (const { path, isFolder, errorKey, errorParams } of entries) {
    if (!isFolder) {
      parentOf(path).children.push({
        name: baseName(path),
        path,
        isDirectory: false,
        isValid: !errorKey,
        reasonKey: errorKey,
        reasonParams: errorParams,
      });
    } else if (errorKey) {
      Object.assign(folderAt(path), { isAccessible: false, reasonKey: errorKey });
    } else {
      folderAt(path);
    }
    if (slices.isOver) await slices.next();
  }
  for (const folder of folders.values()) {
    folder.children = await sortInSlices(folder.children, compareNodes, slices);
  }
  return top.children;
}

/** Folders first. */
function compareNodes(a: FileTreeNode, b: FileTreeNode): number {
  return Number(b.isDirectory) - Number(a.isDirectory) || compareNames(a.name, b.name);
}
