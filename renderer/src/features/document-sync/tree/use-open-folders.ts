import { useEffect, useState } from 'react';
import type { FileTreeNode } from '#renderer/features/project/documents.ts';
import { ancestorFolderPaths, toProjectRelativePath } from '#renderer/shared/paths.ts';
import { folderPathsOf, toggleFolder } from './flatten.ts';
import { FOCUS_FOLDER_EVENT, TOGGLE_COLLAPSE_EVENT } from './tree-events.ts';

/** How long a folder that a search has led to stays marked. */
const FOUND_MS = 1500;

interface Revealed {
  path: string;
  align: 'start' | 'smart';
}

/** Which folders of the tree are open. Whatever its user looks for elsewhere opens those around it. */
export function useOpenFolders(
  nodes: readonly FileTreeNode[] | null,
  projectPath: string | null,
  activePath: string | undefined,
) {
  const [expandedPaths, setExpandedPaths] = useState<ReadonlySet<string>>(new Set());
  const [revealed, setRevealed] = useState<Revealed>();
  const [found, setFound] = useState<{ path: string }>();

  useEffect(() => {
    if (activePath === undefined) return;
    setExpandedPaths((paths) => new Set([...paths, ...ancestorFolderPaths(activePath, projectPath)]));
    setRevealed({ path: activePath, align: 'smart' });
  }, [activePath, projectPath]);

  useEffect(() => {
    const listeners = new AbortController();
    const focusFolder = (event: Event) => {
      const { detail } = event as CustomEvent<string>;
      if (!detail || projectPath === null) return;
      const path = toProjectRelativePath(detail, projectPath);
      setExpandedPaths((paths) => new Set([...paths, ...ancestorFolderPaths(path, projectPath), path]));
      setRevealed({ path, align: 'start' });
      setFound({ path });
    };
    const toggleAll = () =>
      setExpandedPaths((paths) => (paths.size > 0 ? new Set() : folderPathsOf(nodes ?? [])));
    window.addEventListener(FOCUS_FOLDER_EVENT, focusFolder, listeners);
    window.addEventListener(TOGGLE_COLLAPSE_EVENT, toggleAll, listeners);
    return () => listeners.abort();
  }, [nodes, projectPath]);

  useEffect(() => {
    if (!found) return;
    const timer = setTimeout(() => setFound(undefined), FOUND_MS);
    return () => clearTimeout(timer);
  }, [found]);

  return {
    expandedPaths,
    toggle: (path: string) => setExpandedPaths((paths) => toggleFolder(paths, path)),
    /** To be scrolled into view. */
    revealed,
    endReveal: () => setRevealed(undefined),
    foundPath: found?.path,
  };
}
