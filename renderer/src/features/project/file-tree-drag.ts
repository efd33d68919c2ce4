import { atom } from 'jotai';

/** What is dragged out of the file tree. The path is relative to the project folder. */
export interface FileTreeDragItem {
  kind: 'file' | 'folder';
  path: string;
}

/** While the drag lasts. */
export const fileTreeDragItemAtom = atom<FileTreeDragItem | null>(null);

/** Until the drop, a target can read only the types of what is carried: so the kind stands in the type. */
const typeOf = (kind: FileTreeDragItem['kind']) => `application/x-torvan-file-tree-${kind}`;

export function setInternalFileTreeDragData(data: DataTransfer, { kind, path }: FileTreeDragItem): void {
  data.setData(typeOf(kind), path);
}

/** At the drop only. */
export function getInternalFileTreeDragData(data: DataTransfer): FileTreeDragItem | undefined {
  const kind = (['file', 'folder'] as const).find((each) => data.types.includes(typeOf(each)));
  return kind && { kind, path: data.getData(typeOf(kind)) };
}

/** Files from outside the application. */
export function hasFile(data: DataTransfer): boolean {
  return data.types.includes('Files');
}
