/*
 * Shows the project as a tree with one button that opens or closes all folders. Which folders are
 * open is kept here; which are ticked belongs to the parent, read through `tickOf` and changed
 * through `onToggleSelected`. The tree and the open paths are flattened into one list of items,
 * and the rows, the key handling and the focused index all refer to positions in that list.
 */
import { ChevronsDownUp, ChevronsUpDown } from 'lucide-react';
import { type KeyboardEvent, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { flattenFileTree, folderPathsOf } from '#renderer/features/document-sync/tree/flatten.ts';
import { TreeRows, type TreeRowsHandle } from '#renderer/features/document-sync/tree/tree-rows.tsx';
import { useTreeKeys } from '#renderer/features/document-sync/tree/use-tree-keys.ts';
import { WHOLE_PROJECT } from '#renderer/features/project/scope-groups.ts';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { ScopeSelectionFileRow, ScopeSelectionFolderRow } from './scope-selection-rows.tsx';
import styles from './scope-selection-tree.module.css';
import type { FolderTick } from './scope-tree.ts';
import type { ScopeTree } from './use-scope-tree.ts';

/**
 * `countByFolder` must belong to the same `tree`: its size also serves as the number of folders.
 */
interface ScopeSelectionTreeProps extends Pick<ScopeTree, 'tree' | 'countByFolder'> {
  title: string;
  recommendedPaths: ReadonlySet<string>;
  tickOf(folderPath: string): FolderTick;
  onToggleSelected(folderPath: string): void;
}

/**
 * Shared by all resets, so it must not be changed in place; `toggleExpanded` works on a copy.
 */
const ONLY_TOP: ReadonlySet<string> = new Set([WHOLE_PROJECT]);

/** Folders to tick. Files are there to be recognised by. */
export function ScopeSelectionTree(props: ScopeSelectionTreeProps) {
  const { title, tree, countByFolder, recommendedPaths, tickOf, onToggleSelected } = props;
  const { t } = useTranslation();
  const rowsRef = useRef<TreeRowsHandle>(null);
  const [expandedPaths, setExpandedPaths] = useState(ONLY_TOP);
  const [expandedTree, setExpandedTree] = useState(tree);
  // Trees are compared by identity. Setting state while rendering makes React render again at
  // once, before the children see open paths that belong to the former tree. The parent has to
  // pass the same object until the content changes, as a tree built anew on each render would
  // never let this settle.
  if (tree !== expandedTree) {
    setExpandedTree(tree);
    setExpandedPaths(ONLY_TOP);
  }
  const items = useMemo(() => flattenFileTree(tree, expandedPaths), [tree, expandedPaths]);
  // Comparing sizes is enough because the counts have an entry for every folder, empty ones and
  // the project itself included. With '.', 'a', 'a/b' and 'empty' in the tree, all is open at four
  // paths.
  const isAllExpanded = expandedPaths.size === countByFolder.size;

  const toggleExpanded = (path: string) =>
    setExpandedPaths((paths) => {
      // React needs a new set to notice the change. `delete` tells whether the path was there, so
      // one call both tests and closes; otherwise the path is added.
      const others = new Set(paths);
      return others.delete(path) ? others : others.add(path);
    });

  const keys = useTreeKeys({ rowsRef, items, expandedPaths, onToggle: toggleExpanded });
  // Space on a folder ticks it. Any other key, and space on a file or where no row is current,
  // goes on to the shared tree keys.
  const handleKey = (event: KeyboardEvent) => {
    const node = items[keys.currentIndex]?.node;
    if (event.key !== ' ' || !node?.isDirectory) {
      keys.onKeyDown(event);
      return;
    }
    // Space would otherwise scroll the list.
    event.preventDefault();
    onToggleSelected(node.path);
  };

  return (
    <div className={styles.frame}>
      <div className={styles.header}>
        <h3>{title}</h3>
        <Button
          variant="ghost"
          size="small"
          onClick={() => setExpandedPaths(isAllExpanded ? new Set() : folderPathsOf(tree))}
        >
          {isAllExpanded ? (
            <ChevronsDownUp size={14} aria-hidden="true" />
          ) : (
            <ChevronsUpDown size={14} aria-hidden="true" />
          )}
          {t(`scopeGroup.selectionDialog.${isAllExpanded ? 'collapseAllButton' : 'expandAllButton'}`)}
        </Button>
      </div>
      <TreeRows
        ref={rowsRef}
        items={items}
        heldIndex={keys.currentIndex}
        aria-label={title}
        className={styles.tree}
        onKeyDown={handleKey}
        onFocus={keys.onFocus}
      >
        {(item, index) => {
          const { node } = item;
          // Only the current row can be reached with Tab; the others have -1.
          const tabIndex = index === keys.currentIndex ? 0 : -1;
          if (!node.isDirectory) return <ScopeSelectionFileRow item={item} file={node} tabIndex={tabIndex} />;
          return (
            <ScopeSelectionFolderRow
              item={item}
              folder={node}
              tabIndex={tabIndex}
              documentCount={countByFolder.get(node.path) ?? 0}
              isExpanded={expandedPaths.has(node.path)}
              isRecommended={recommendedPaths.has(node.path)}
              {...tickOf(node.path)}
              onToggleExpanded={() => toggleExpanded(node.path)}
              onToggleSelected={() => onToggleSelected(node.path)}
            />
          );
        }}
      </TreeRows>
    </div>
  );
}
