import { useAtomValue } from 'jotai';
import { type MouseEvent, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { activePanelAtom, asType } from '#renderer/features/panels/panels.ts';
import {
  fileTreeAtom,
  isFileTreeAwaitedAtom,
  isServiceAwayAtom,
} from '#renderer/features/project/documents.ts';
import { projectNameAtom, projectPathAtom } from '#renderer/features/project/project.ts';
import { Spinner } from '#renderer/shared/components/icons/spinner.tsx';
import { useContextMenu } from '#renderer/shared/components/menu/use-context-menu.ts';
import { canBeAskedAbout, useFileState } from '../file/file-state.ts';
import { FileContextMenu } from './context-menu.tsx';
import { type FileTreeItem, flattenFileTree } from './flatten.ts';
import styles from './project-file-tree.module.css';
import { ProjectFileTreeRow } from './project-file-tree-row.tsx';
import { TreeRows, type TreeRowsHandle } from './tree-rows.tsx';
import { useOpenFolders } from './use-open-folders.ts';
import { useTreeKeys } from './use-tree-keys.ts';

/** The open folder: what questions can cover of it, what soon will, and what can't and why. */
export function ProjectFileTree() {
  const projectPath = useAtomValue(projectPathAtom);
  return <FileTree key={projectPath} projectPath={projectPath} />;
}

function FileTree({ projectPath }: { projectPath: string | null }) {
  const { t } = useTranslation();
  const nodes = useAtomValue(fileTreeAtom);
  const isLoading = useAtomValue(isFileTreeAwaitedAtom);
  const isServiceAway = useAtomValue(isServiceAwayAtom);
  const projectName = useAtomValue(projectNameAtom);
  const activePath = asType('file', useAtomValue(activePanelAtom))?.filePath;
  const fileStateOf = useFileState();

  const folders = useOpenFolders(nodes, projectPath, activePath);
  const { expandedPaths, revealed, endReveal } = folders;
  const items = useMemo(() => flattenFileTree(nodes ?? [], expandedPaths), [nodes, expandedPaths]);
  const rowsRef = useRef<TreeRowsHandle>(null);
  const keys = useTreeKeys({ rowsRef, items, expandedPaths, onToggle: folders.toggle });

  const { openContextMenu, contextMenu } = useContextMenu();
  const [menuItem, setMenuItem] = useState<FileTreeItem>();
  const openMenu = (event: MouseEvent, item: FileTreeItem) => {
    setMenuItem(item);
    openContextMenu(event);
  };

  useLayoutEffect(() => {
    if (!revealed) return;
    const index = items.findIndex(({ node }) => node.path === revealed.path);
    if (index !== -1) rowsRef.current?.scrollTo(index, revealed.align);
    endReveal();
  });

  if (!nodes) {
    return isLoading ? (
      <p className={styles.loading} role="status" data-ui="file-tree.loading-state">
        <Spinner size={14} />
        {t('fileTree.loading')}
      </p>
    ) : null;
  }
  return (
    <>
      <TreeRows
        ref={rowsRef}
        items={items}
        heldIndex={keys.currentIndex}
        className={isServiceAway ? styles.paused : undefined}
        aria-label={projectName ?? undefined}
        onKeyDown={keys.onKeyDown}
        onFocus={keys.onFocus}
      >
        {(item, index) => (
          <ProjectFileTreeRow
            item={item}
            state={fileStateOf(item.node.path)}
            tabIndex={index === keys.currentIndex ? 0 : -1}
            isExpanded={expandedPaths.has(item.node.path)}
            isSelected={item.node.path === activePath}
            isFound={item.node.path === folders.foundPath}
            onToggle={folders.toggle}
            onContextMenu={openMenu}
          />
        )}
      </TreeRows>
      <FileContextMenu
        {...contextMenu}
        filePath={menuItem?.node.path}
        isFolder={menuItem?.node.isDirectory}
        disableAddToChat={menuItem && !canBeAskedAbout(menuItem.node, fileStateOf(menuItem.node.path))}
      />
    </>
  );
}
