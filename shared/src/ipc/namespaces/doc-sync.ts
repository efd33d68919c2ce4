import type { DocumentStatus } from '#shared/service-api/documents.ts';
import { defineIpcContract, ipcEvent, ipcMethod } from '../contract.ts';

/** One line of a project's file tree. Paths are relative to the project folder, with the platform's separator. */
export interface FileTreeEntry {
  path: string;
  isFolder: boolean;
  /** Kept from the last complete scan: its folder could not be read this time. */
  deferred?: true;
  /** A key of the file-status texts. */
  errorKey?: string;
  errorParams?: Record<string, string | number>;
}

export interface FileFailure {
  errorKey: string;
  errorParams?: Record<string, string | number>;
}

/** Where a file stands on its way from the disk to the service. */
export type JobStage =
  'pending' | 'hashing' | 'upload_queued' | 'requesting_ticket' | 'uploading' | 'retrying';

interface EventMeta {
  traceId: string;
  sentAt: number;
}

/**
 * Whose events these are. A window that changes its folder may still hear of the former one, and drops what
 * is not its own.
 */
interface OfProject {
  projectPath: string;
}

export interface FileTreeUpdate extends OfProject {
  /** The whole tree, not a difference. */
  entries: FileTreeEntry[];
  /** Files of other kinds than documents. Paths alone, since a folder may hold very many of them. */
  unsupportedPaths: readonly string[];
  meta: EventMeta;
  /** Nothing could be read, and nothing is known from before: the tree says nothing of what the folder holds. */
  reconcileBlocked: boolean;
  /** Content hashes of the deferred entries, by path. */
  retainedHashes: Record<string, string>;
}

export interface HashUpdate extends OfProject {
  /** Content hashes by path. */
  updates: Record<string, string>;
  meta: EventMeta;
}

export interface JobProgressUpdate extends OfProject {
  updates: Record<string, JobStage>;
  /** Paths without a job from now on. */
  removals: string[];
  meta: EventMeta;
}

export interface JobFailuresUpdate extends OfProject {
  failures: Record<string, FileFailure>;
  /** Their earlier failure no longer holds. */
  clearedPaths?: string[];
}

/** A document as the service lists it for a project. */
export interface ProjectDocument {
  documentId: number;
  md5Hash: string;
  status: DocumentStatus;
}

export interface DocumentUpdate extends OfProject {
  documents: ProjectDocument[];
  meta: EventMeta & { projectId: number; reason: 'changed' | 'force_notify' | 'force_notify_joined' };
}

export interface ServiceReachUpdate extends OfProject {
  /** The service does not answer: nothing gets on until it does. */
  isAway: boolean;
}

export interface RefreshRequest {
  source?: string;
  mode?: 'submit_all' | 'changed_only';
}

/** Which folders questions and synchronisation cover. */
export interface ScopeGroupState {
  isEnabled: boolean;
  /** Null without a group, 0 for the fixed folders of an integrated project. */
  activeGroupId: number | null;
  folders: string[];
}

/** What the windows of a project cover from now on: all of them the same. */
export interface ScopeUpdate extends OfProject {
  scope: ScopeGroupState;
}

export interface DocSyncBusyState {
  isScanning: boolean;
  hasLocalJobs: boolean;
}

export type ProjectPathKind = 'folder' | 'file';

export interface FindProjectPathsInput {
  query: string;
  kind?: ProjectPathKind;
  cursor?: string;
  limit?: number;
}

export interface ListProjectFolderInput {
  path?: string;
  cursor?: string;
  limit?: number;
  depth?: number;
}

export interface ProjectPathPage {
  /** Paths with "/" between their parts. */
  entries: { path: string; kind: ProjectPathKind }[];
  next_cursor: string | null;
  truncated: boolean;
}

/** What is wrong with a file that the service could not read. */
export type FileProblem = 'PasswordProtected' | 'DamagedFile';

export const docSync = defineIpcContract('docSync', {
  refresh: ipcMethod<(projectId: number, request?: RefreshRequest) => void>(),
  forceRefresh: ipcMethod<(projectId: number) => void>(),
  forceRefreshFile: ipcMethod<(projectId: number, path: string) => void>(),
  readTextFile: ipcMethod<(path: string) => string>(),
  findFileProblem: ipcMethod<(path: string) => FileProblem | null>(),
  fetchLatestDocuments: ipcMethod<(projectId: number) => ProjectDocument[]>(),
  validateGlobPattern: ipcMethod<(pattern: string) => boolean>(),
  requestDocumentRefresh: ipcMethod<(projectId: number) => void>(),
  updateScopeGroupState: ipcMethod<(projectId: number, state: ScopeGroupState) => void>(),
  getBusyState: ipcMethod<(projectId: number) => DocSyncBusyState>(),
  findProjectPaths: ipcMethod<(input: FindProjectPathsInput) => ProjectPathPage>(),
  listProjectFolder: ipcMethod<(input: ListProjectFolderInput) => ProjectPathPage>(),

  updateFileTree: ipcEvent<[update: FileTreeUpdate]>(),
  hashUpdate: ipcEvent<[update: HashUpdate]>({ addsUp: true }),
  jobFailures: ipcEvent<[update: JobFailuresUpdate]>({ addsUp: true }),
  jobProgress: ipcEvent<[update: JobProgressUpdate]>({ addsUp: true }),
  documentUpdate: ipcEvent<[update: DocumentUpdate]>(),
  serviceReach: ipcEvent<[update: ServiceReachUpdate]>(),
  /** The folder is not there: the main process waits until somebody asks for it again. */
  folderMissing: ipcEvent<[folder: OfProject]>(),
  scopeChanged: ipcEvent<[update: ScopeUpdate]>(),
});
