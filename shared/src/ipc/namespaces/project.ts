import { defineIpcContract, ipcEvent, ipcMethod } from '../contract.ts';

export interface RecentProjects {
  /** The last used first. */
  projectPaths: string[];
  homePath: string;
}

export interface NewFolderProjectResult {
  folderPath: string;
}

export type DroppedFolderValidation =
  { valid: true; folderPath: string } | { valid: false; reason: 'unsupportedOrPermission' | 'notFolder' };

/** "missing" also stands for a folder whose drive is not there, "silent" for one whose drive doesn't answer. */
export type FolderState = 'readable' | 'unreadable' | 'missing' | 'silent';

/** One project made of links to several folders. */
export interface IntegratedProjectListing {
  projectId: number;
  projectPath: string;
  name: string;
  sources: { path: string; isAvailable: boolean }[];
}

export interface IntegratedProjectRequest {
  name: string;
  sourcePaths: string[];
}

export type IntegratedProjectFailure =
  'tooFewSources' | 'integratedSource' | 'sourceUnavailable' | 'linkFailed' | 'createFailed';

export type IntegratedProjectCreateResult =
  { ok: true; projectPath: string; projectId: number } | { ok: false; reason: IntegratedProjectFailure };

export const project = defineIpcContract('project', {
  /** Null when the folder can't become a project. */
  getProjectId: ipcMethod<(folderPath: string) => number | null>(),
  getRecentProjects: ipcMethod<(count: number) => RecentProjects>(),
  openWorkspaceWindow: ipcMethod<(folderPath: string | null) => void>(),
  getDefaultNewFolderParentPath: ipcMethod<() => string>(),
  createNewFolderProject: ipcMethod<(parentPath: string, name: string) => NewFolderProjectResult>(),
  validateDroppedFolderPath: ipcMethod<(path: string) => DroppedFolderValidation>(),
  getFolderState: ipcMethod<(folderPath: string) => FolderState>(),
  /** Tells which folder the calling window shows. */
  registerProject: ipcMethod<(folderPath: string | null) => void>(),
  listIntegratedProjects: ipcMethod<() => IntegratedProjectListing[]>(),
  countSupportedDocuments: ipcMethod<(folderPath: string) => number>(),
  createIntegratedProject: ipcMethod<(request: IntegratedProjectRequest) => IntegratedProjectCreateResult>(),

  /** The user chose this folder from the application's menu, for the window that receives the event. */
  openProject: ipcEvent<[folderPath: string]>(),
});
