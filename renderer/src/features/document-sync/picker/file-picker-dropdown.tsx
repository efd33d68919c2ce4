import { useAtomValue } from 'jotai';
import { type Ref, useImperativeHandle, useLayoutEffect, useRef, useState } from 'react';
import { type FileTreeNode, fileTreeAtom } from '#renderer/features/project/documents.ts';
import { useDismissableLayer } from '#renderer/shared/layers/use-dismissable-layer.ts';
import type { DocumentStatus } from '#shared/service-api/documents.ts';
import { canBeAskedAbout, useFileState } from '../file/file-state.ts';
import { FileNameSearchList } from './file-name-search-list.tsx';
import styles from './file-picker-dropdown.module.css';
import { FILE_TREE_PICKER_HEIGHT, type FileListHandle, FileTreeList } from './file-tree-list.tsx';
import { useFileNameSearch } from './use-file-name-search.ts';

/** Kept free at the top of the window: its header and a gap. */
const TOP_BAND = 44 + 8;
const MARGIN = 16;
const SMALLEST_HEIGHT = 100;

const noNodes: readonly FileTreeNode[] = [];

interface FilePickerDropdownProps {
  ref?: Ref<FileListHandle>;
  /** Where its lower edge stands within its surroundings. */
  offsetY?: number;
  /** What has been typed of a name; the whole tree shows as long as that is nothing. */
  searchInput: string;
  /** How the files stood at some time; by default the picker follows the open folder. */
  snapshotTree?: readonly FileTreeNode[];
  snapshotFileStates?: ReadonlyMap<string, DocumentStatus>;
  onSelect(path: string): void;
  onClose(): void;
}

/** Offers the project's files and folders above the field in which one is being named. */
export function FilePickerDropdown({
  ref,
  offsetY = 0,
  searchInput,
  snapshotTree,
  snapshotFileStates,
  onSelect,
  onClose,
}: FilePickerDropdownProps) {
  const projectTree = useAtomValue(fileTreeAtom);
  // What somebody is about to choose must not move away because a file has come.
  const [tree, setTree] = useState(projectTree);
  if (!tree && projectTree) setTree(projectTree);
  const projectStateOf = useFileState();
  const boxRef = useRef<HTMLDivElement>(null);
  const treeRef = useRef<FileListHandle>(null);
  const [listHeight, setListHeight] = useState(FILE_TREE_PICKER_HEIGHT);
  /** Each with what had been typed when it was gone into. */
  const [folders, setFolders] = useState<readonly { path: string; typed: string }[]>([]);
  const folder = folders.at(-1);
  useDismissableLayer({ open: true, layerRef: boxRef, onDismiss: onClose });

  // It also moves with the field, which grows with its text.
  useLayoutEffect(() => {
    const fitIn = () => {
      const bottom = boxRef.current?.getBoundingClientRect().bottom ?? 0;
      const room = Math.max(SMALLEST_HEIGHT, bottom - TOP_BAND - MARGIN);
      setListHeight(Math.min(FILE_TREE_PICKER_HEIGHT, room));
    };
    fitIn();
    window.addEventListener('resize', fitIn);
    return () => window.removeEventListener('resize', fitIn);
  });

  const choose = (path: string) => {
    onSelect(path);
    onClose();
  };
  const search = useFileNameSearch({
    nodes: snapshotTree ?? tree ?? noNodes,
    text:
      folder && searchInput.startsWith(folder.typed) ? searchInput.slice(folder.typed.length) : searchInput,
    folder: folder?.path,
    isOffered: (node) => canBeAskedAbout(node, projectStateOf(node.path)),
    canSelect: ({ path, isDirectory }) =>
      isDirectory || (snapshotFileStates?.get(path) ?? projectStateOf(path).status) === 'COMPLETED',
    onSelect: ({ path }) => choose(path),
    onDrillDown: (path) => setFolders([...folders, { path, typed: searchInput }]),
    onDrillDownBack: () => setFolders(folders.slice(0, -1)),
  });
  const isSearching = searchInput !== '' || folder !== undefined;

  useImperativeHandle(ref, () => ({
    handleKeyDown: (event) =>
      isSearching ? search.handleKeyDown(event) : (treeRef.current?.handleKeyDown(event) ?? false),
  }));

  return (
    <div ref={boxRef} className={styles.dropdown} style={{ top: offsetY }}>
      {isSearching ? (
        <FileNameSearchList search={search} height={listHeight} />
      ) : (
        <FileTreeList
          ref={treeRef}
          listHeight={listHeight}
          fileTree={snapshotTree ?? tree}
          fileStates={snapshotFileStates}
          onSelectFile={choose}
        />
      )}
    </div>
  );
}
