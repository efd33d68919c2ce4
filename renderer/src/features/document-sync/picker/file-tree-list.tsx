/*
 * Shows a file tree as a flat list of rows from which a file or folder is picked by mouse or by
 * keys passed in from outside. The tree and the set of expanded paths are flattened into items,
 * and the selection is an index into these items. The owner of the keyboard calls handleKeyDown
 * through the ref, which moves the selection, folds folders or chooses. Tree and states come from
 * the props if given, otherwise from the open project.
 */
import { useAtomValue } from 'jotai';
import { type Ref, useEffect, useImperativeHandle, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import {
  type FileTreeNode,
  fileTreeAtom,
  isFileTreeAwaitedAtom,
} from '#renderer/features/project/documents.ts';
import type { DocumentStatus } from '#shared/service-api/documents.ts';
import { canBeAskedAbout, useFileState } from '../file/file-state.ts';
import { type FileTreeItem, flattenFileTree, toggleFolder } from '../tree/flatten.ts';
import { FileTreeFileRow, FileTreeFolderRow } from '../tree/rows.tsx';
import { ROW_HEIGHT, TreeRows, type TreeRowsHandle } from '../tree/tree-rows.tsx';
import styles from './file-name-search-list.module.css';

export const FILE_TREE_PICKER_HEIGHT = 367;

/** For the field above which the list is open: it keeps the keyboard. */
export interface FileListHandle {
  /** Answers whether the key was meant for the list. */
  handleKeyDown(event: Pick<KeyboardEvent, 'key'>): boolean;
}

interface FileTreeListProps {
  ref?: Ref<FileListHandle>;
  onSelectFile(path: string): void;
  listHeight?: number;
  /** By default the open project's. */
  fileTree?: readonly FileTreeNode[] | null;
  /**
   * Once given, this replaces the project's states entirely: a file missing from the map has no
   * status and Enter will not choose it.
   */
  fileStates?: ReadonlyMap<string, DocumentStatus>;
}

/** A tree from which a file or a folder is chosen. */
export function FileTreeList({
  ref,
  onSelectFile,
  listHeight = FILE_TREE_PICKER_HEIGHT,
  fileTree,
  fileStates,
}: FileTreeListProps) {
  const { t } = useTranslation(['file', 'common']);
  const projectTree = useAtomValue(fileTreeAtom);
  const isTreeAwaited = useAtomValue(isFileTreeAwaitedAtom);
  const projectStateOf = useFileState();
  const stateOf = (path: string) => (fileStates ? { status: fileStates.get(path) } : projectStateOf(path));

  const nodes = fileTree ?? projectTree;
  const rowsRef = useRef<TreeRowsHandle>(null);
  const [expandedPaths, setExpandedPaths] = useState<ReadonlySet<string>>(new Set());
  const [selectedIndex, setSelectedIndex] = useState(0);
  // Expanding or collapsing changes the items, so an index stands for a row only together with the
  // items it was taken from.
  const items = useMemo(() => flattenFileTree(nodes ?? [], expandedPaths), [nodes, expandedPaths]);

  useEffect(() => {
    if (selectedIndex < items.length) rowsRef.current?.scrollTo(selectedIndex, 'nearest');
  }, [selectedIndex, items]);

  const toggle = (path: string) => setExpandedPaths((paths) => toggleFolder(paths, path));
  const choose = ({ node: { path, isDirectory } }: FileTreeItem) => {
    // A folder can be chosen whatever its state, a file only when it is COMPLETED.
    if (isDirectory || stateOf(path).status === 'COMPLETED') onSelectFile(path);
  };

  // Without a dependency list the handle is rebuilt on each render, so the handler sees the
  // current items, selection and expanded paths.
  useImperativeHandle(ref, () => ({
    handleKeyDown({ key }) {
      const selected = items[selectedIndex];
      // With no row at the index, as in an empty list, the key is left to the caller.
      if (!selected) return false;
      const { path, isDirectory } = selected.node;
      switch (key) {
        case 'ArrowUp':
          // Adding the length first keeps the result from going negative: with 5 items, index 0
          // gives (0 + 5 - 1) % 5 = 4, so the selection wraps to the last row. Downwards, 4 wraps
          // to 0.
          setSelectedIndex((selectedIndex + items.length - 1) % items.length);
          return true;
        case 'ArrowDown':
          setSelectedIndex((selectedIndex + 1) % items.length);
          return true;
        case 'ArrowLeft':
          // The key counts as handled even on a file or a folder that is already collapsed.
          if (isDirectory && expandedPaths.has(path)) toggle(path);
          return true;
        case 'ArrowRight':
          if (isDirectory && !expandedPaths.has(path)) toggle(path);
          return true;
        case 'Enter':
          // Enter is also taken when the selected file cannot be chosen; then nothing happens.
          choose(selected);
          return true;
        default:
          return false;
      }
    },
  }));

  // An absent tree and an empty one both end here; the awaited flag decides between the loading
  // text and the empty folder text.
  if (items.length === 0) {
    return (
      <p className={styles.hint}>{t(isTreeAwaited ? 'common:fileTree.loading' : 'common:emptyFolder')}</p>
    );
  }
  // A short tree takes just the height of its rows, a longer one scrolls within listHeight.
  // Preventing the default of mousedown keeps the focus in the field.
  return (
    <TreeRows
      ref={rowsRef}
      items={items}
      aria-label={t('search')}
      style={{ flex: 'none', height: Math.min(items.length * ROW_HEIGHT, listHeight) }}
      onMouseDown={(event) => event.preventDefault()}
    >
      {(item, index) => {
        const { node } = item;
        const row = { item, isSelected: index === selectedIndex, onClick: () => onSelectFile(node.path) };
        return node.isDirectory ? (
          <FileTreeFolderRow
            {...row}
            folder={node}
            isExpanded={expandedPaths.has(node.path)}
            onToggle={() => {
              // Else the lines that come or go above would move it.
              setSelectedIndex(index);
              toggle(node.path);
            }}
          />
        ) : (
          <FileTreeFileRow
            {...row}
            file={node}
            state={stateOf(node.path)}
            isDisabled={!canBeAskedAbout(node, stateOf(node.path))}
          />
        );
      }}
    </TreeRows>
  );
}
