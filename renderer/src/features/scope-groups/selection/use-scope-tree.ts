/*
 * Loads the entries of a project folder, builds the tree and its counts from them, and reports how
 * the load stands. Entries, tree and counts are set together, so they always match one another. A
 * later load or a failure leaves the last result in place, which is why `state` has to be read
 * beside `scopeTree`.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { buildFileTreeFromEntries } from '#renderer/features/document-sync/tree/build.ts';
import type { FolderNode } from '#renderer/features/project/documents.ts';
import { baseName } from '#renderer/shared/paths.ts';
import type { FileTreeEntry } from '#shared/ipc/namespaces/doc-sync.ts';
import { areaLog } from '#shared/log/area-log.ts';
import { buildScopeTree, documentCountsByFolder } from './scope-tree.ts';

const log = areaLog('ScopeSelectionDialog');

export interface ScopeTree {
  entries: readonly FileTreeEntry[];
  tree: readonly [FolderNode];
  countByFolder: ReadonlyMap<string, number>;
}

/** All that lies in the project folder, as the last scan found it, or a new one after `refresh`. */
export function useScopeTree(projectPath: string) {
  const { t } = useTranslation();
  const [scopeTree, setScopeTree] = useState<ScopeTree>();
  const [state, setState] = useState<'loading' | 'ready' | 'failed'>('loading');
  /** The load whose outcome counts. */
  const currentLoad = useRef<symbol>(undefined);

  const load = useCallback(
    async (forceRefresh: boolean) => {
      // Each load has its own mark. A newer one replaces it, and the older load then drops its
      // result.
      const own = Symbol();
      currentLoad.current = own;
      setState('loading');
      const result = await window.torvan.scopeGroup.loadScopeSelectionFileEntries(projectPath, {
        forceRefresh,
      });
      if (currentLoad.current !== own) return;
      if (!result.ok) {
        log.error('범위 선택 파일 목록 IPC 실패', result.error);
        setState('failed');
        toast.error(t('scopeGroup.selectionDialog.loadFailedToast'));
        return;
      }
      const { entries } = result.data;
      const fileTree = await buildFileTreeFromEntries(entries);
      // Asked again because building the tree waits as well, and another load may have begun
      // meanwhile.
      if (currentLoad.current !== own) return;
      const tree = buildScopeTree({ fileTree, projectName: baseName(projectPath) });
      setScopeTree({ entries, tree, countByFolder: documentCountsByFolder(tree) });
      setState('ready');
    },
    [projectPath, t],
  );

  // Runs again when the project changes. The cleanup clears the mark, which no symbol equals, so a
  // load still under way sets no state after unmounting.
  useEffect(() => {
    void load(false);
    return () => {
      currentLoad.current = undefined;
    };
  }, [load]);

  return { scopeTree, state, refresh: () => void load(true) };
}
