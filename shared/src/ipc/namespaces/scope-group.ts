import { defineIpcContract, ipcEvent, ipcMethod } from '../contract.ts';
import type { FileTreeEntry } from './doc-sync.ts';

export interface ScopeTargets {
  /** Project-relative folder paths; "." stands for the whole project. */
  folders: string[];
}

/** A named selection of folders that narrows what a question covers. */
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
  /** For a group without a name: it is called by this and the next free number. */
  defaultNamePrefix: string;
  selectedTargets: ScopeTargets;
  selectedDocumentCount: number;
}

export interface ScopeGroupChange {
  id: number;
  projectId: number;
  /** Left out, what is stored stays. */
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

  /** Another window of the project has changed them. */
  groupsChanged: ipcEvent<[projectId: number, groups: ScopeGroupRecord[]]>(),
});
