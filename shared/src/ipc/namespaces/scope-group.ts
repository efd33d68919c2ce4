import { defineIpcContract, ipcEvent, ipcMethod } from '../contract.ts';
import type { FileTreeEntry } from './doc-sync.ts';

export interface ScopeTargets {
  /** Relative to the project; "." is the whole project. */
  folders: string[];
}

/** A named selection of folders that limits which documents a question covers. */
export interface ScopeGroupRecord {
  id: number;
  projectId: number;
  name: string;
  selectedTargets: ScopeTargets;
  selectedDocumentCount: number;
  createdAt: number;
  updatedAt: number;
}

export interface NewScopeGroup {
  projectId: number;
  name: string;
  /** If no name is given, the group gets this prefix and a number. */
  defaultNamePrefix: string;
  selectedTargets: ScopeTargets;
  selectedDocumentCount: number;
}

export interface ScopeGroupChange {
  id: number;
  projectId: number;
  /** Without it the stored value is kept. */
  name?: string;
  selectedTargets?: ScopeTargets;
  selectedDocumentCount: number;
}

export const scopeGroup = defineIpcContract('scopeGroup', {
  listGroups: ipcMethod<(projectId: number) => ScopeGroupRecord[]>(),
  createGroup: ipcMethod<(group: NewScopeGroup) => ScopeGroupRecord>(),
  updateGroup: ipcMethod<(change: ScopeGroupChange) => ScopeGroupRecord>(),
  deleteGroup: ipcMethod<(projectId: number, groupId: number) => void>(),
  getActiveGroupId: ipcMethod<(projectId: number) => number | null>(),
  setActiveGroupId: ipcMethod<(projectId: number, groupId: number | null) => void>(),
  loadScopeSelectionFileEntries:
    ipcMethod<(projectPath: string, options?: { forceRefresh?: boolean }) => { entries: FileTreeEntry[] }>(),

  /** Another window has changed the groups of the project. */
  groupsChanged: ipcEvent<[projectId: number, groups: ScopeGroupRecord[]]>(),
});
