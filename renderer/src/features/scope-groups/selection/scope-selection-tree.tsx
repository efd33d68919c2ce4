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
import { foldersAroundSelected, isCoveredBySelectedAncestor, toggleFolderSelection } from './scope-tree.ts';
import type { ScopeTree } from './use-scope-tree.ts';

interface ScopeSelectionTreeProps extends ScopeTree {
  selectedFolderPaths: ReadonlySet<string>;
  onSelectedFolderPathsChange: (paths: ReadonlySet<string>) => void;
}

const ONLY_TOP: ReadonlySet<string> = new Set([WHOLE_PROJECT]);

/** Folders to tick. Files are there to be recognised by. */
export function ScopeSelectionTree(props: ScopeSelectionTreeProps) {
  const { tree, countByFolder, selectedFolderPaths, onSelectedFolderPathsChange } = props;
  const { t } = useTranslation();
  const rowsRef = useRef<TreeRowsHandle>(null);
  const [expandedPaths, setExpandedPaths] = useState(ONLY_TOP);
  const [expandedTree, setExpandedTree] = useState(tree);
  if (tree !== expandedTree) {
    setExpandedTree(tree);
    setExpandedPaths(ONLY_TOP);
  }
  const items = useMemo(() => flattenFileTree(tree, expandedPaths), [tree, expandedPaths]);
  const foldersAround = useMemo(() => foldersAroundSelected(selectedFolderPaths), [selectedFolderPaths]);
  const isAllExpanded = expandedPaths.size === countByFolder.size;

  const toggleExpanded = (path: string) =>
    setExpandedPaths((paths) => {
      const others = new Set(paths);
      return others.delete(path) ? others : others.add(path);
    });
  const toggleSelected = (folderPath: string) =>
    onSelectedFolderPathsChange(toggleFolderSelection({ folderPath, selectedFolderPaths }));

  const keys = useTreeKeys({ rowsRef, items, expandedPaths, onToggle: toggleExpanded });
  const handleKey = (event: KeyboardEvent) => {
    const node = items[keys.currentIndex]?.node;
    if (event.key !== ' ' || !node?.isDirectory) {
      keys.onKeyDown(event);
      return;
    }
    event.preventDefault();
    toggleSelected(node.path);
  };

  return (
    <div className={styles.frame}>
      <div className={styles.header}>
        <h3>{t('scopeGroup.selectionDialog.treeTitle')}</h3>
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
        aria-label={t('scopeGroup.selectionDialog.treeTitle')}
        className={styles.tree}
        onKeyDown={handleKey}
        onFocus={keys.onFocus}
      >
        {(item, index) => {
          const { node } = item;
          const tabIndex = index === keys.currentIndex ? 0 : -1;
          if (!node.isDirectory) return <ScopeSelectionFileRow item={item} file={node} tabIndex={tabIndex} />;
          const isCovered = isCoveredBySelectedAncestor(node.path, selectedFolderPaths);
          const isTicked = isCovered || selectedFolderPaths.has(node.path);
          return (
            <ScopeSelectionFolderRow
              item={item}
              folder={node}
              tabIndex={tabIndex}
              documentCount={countByFolder.get(node.path) ?? 0}
              isExpanded={expandedPaths.has(node.path)}
              isCovered={isCovered}
              ticked={isTicked || (foldersAround.has(node.path) && 'mixed')}
              onToggleExpanded={() => toggleExpanded(node.path)}
              onToggleSelected={() => toggleSelected(node.path)}
            />
          );
        }}
      </TreeRows>
    </div>
  );
}
