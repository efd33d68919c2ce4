import {
  fileTreeAtom,
  isLocalSyncingAtom,
  totalFileCountAtom,
  validFileCountAtom,
} from '#renderer/features/project/documents.ts';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import {
  activeScopeGroupAtom,
  followScope,
  replaceScopeGroup,
  scopeGroupModeEnabledAtom,
} from '#renderer/features/project/scope-groups.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import type { ScopeGroupState } from '#shared/ipc/namespaces/doc-sync.ts';
import type { ScopeGroupRecord } from '#shared/ipc/namespaces/scope-group.ts';
import { areaLog } from '#shared/log/area-log.ts';
import { setFileTreeLoadStatus } from './load-status.ts';

const log = areaLog('DOC_SYNC_RENDERER');

/** What of the open folder is covered: all of it, or the folders of the active group. */
export class Scope {
  /** Identify the scope of the current tree, and the scope that the main process knows. */
  #treeKey = '';
  #pushedKey = '';
  #isFollowing = false;
  readonly #onChange: () => void;

  constructor(onChange: () => void) {
    this.#onChange = onChange;
  }

  /** Asks for the tree of another scope, and empties the page until it is there. */
  update(): void {
    this.#resetFileTree();
    void this.#push();
  }

  /**
   * Takes over the scope of another window without sending it back, which would never end with two windows.
   */
  follow(scope: ScopeGroupState): void {
    this.#isFollowing = true;
    followScope(scope);
    this.#isFollowing = false;
  }

  reset(): void {
    this.#treeKey = '';
    this.#pushedKey = '';
  }

  #resetFileTree(): void {
    const projectId = pageStore.get(projectIdAtom);
    const isGroupMode = pageStore.get(scopeGroupModeEnabledAtom);
    const group = pageStore.get(activeScopeGroupAtom);
    const expectedFileTree = !isGroupMode || group !== null;
    const scope = expectedFileTree
      ? [isGroupMode ? 'scope' : 'full', group?.id ?? 'all', ...foldersOf(group)]
      : ['paused'];
    const key = projectId === null ? '' : [projectId, ...scope].join('\0');
    if (key === this.#treeKey && projectId !== null) return;
    this.#treeKey = key;
    this.#onChange();
    if (projectId === null) {
      setFileTreeLoadStatus('idle', { reason: 'scope_project_missing', expectedFileTree: false });
      return;
    }
    pageStore.set(fileTreeAtom, null);
    pageStore.set(totalFileCountAtom, null);
    pageStore.set(validFileCountAtom, null);
    pageStore.set(isLocalSyncingAtom, false);
    if (expectedFileTree) {
      setFileTreeLoadStatus('loading', { reason: 'scope_changed_wait_file_tree', expectedFileTree });
    } else {
      setFileTreeLoadStatus('idle', { reason: 'scope_paused', expectedFileTree });
    }
  }

  async #push(): Promise<void> {
    const projectId = pageStore.get(projectIdAtom);
    if (projectId === null) {
      this.#pushedKey = '';
      return;
    }
    const isEnabled = pageStore.get(scopeGroupModeEnabledAtom);
    const group = pageStore.get(activeScopeGroupAtom);
    const activeGroupId = group?.id ?? null;
    const folders = foldersOf(group);
    const key = [projectId, isEnabled, activeGroupId, ...folders].join('\0');
    if (key === this.#pushedKey) return;
    this.#pushedKey = key;
    if (this.#isFollowing) return;
    const state = { isEnabled, activeGroupId, folders };
    const result = await window.torvan.docSync.updateScopeGroupState(projectId, state);
    if (!result.ok) log.warn('스코프 그룹 상태 동기화 실패', result);
  }
}

/** Keeps with the active group how many documents it has. */
export async function syncScopeGroupDocumentCount(selectedDocumentCount: number): Promise<void> {
  const group = pageStore.get(activeScopeGroupAtom);
  if (!pageStore.get(scopeGroupModeEnabledAtom) || !group) return;
  if (group.selectedDocumentCount === selectedDocumentCount) return;
  const { id, projectId } = group;
  replaceScopeGroup({ ...group, selectedDocumentCount });
  // Nothing else goes with it: another window may have changed the group meanwhile.
  const result = await window.torvan.scopeGroup.updateGroup({ id, projectId, selectedDocumentCount });
  if (!result.ok) log.warn('스코프 그룹 문서 개수 저장 실패', result);
}

function foldersOf(group: ScopeGroupRecord | null): string[] {
  return group?.selectedTargets.folders ?? [];
}
