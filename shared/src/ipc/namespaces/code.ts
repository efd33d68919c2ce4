import type {
  ApprovalDecision,
  ApprovalRequested,
  CodeAgentEvent,
  TranscriptItem,
} from '../../code/events.ts';
import { defineIpcContract, ipcEvent, ipcMethod, ipcStream } from '../contract.ts';

/** What the agent may read beyond its folder. */
export interface FolderAccess {
  envFiles: boolean;
  aws: boolean;
}

export interface CodeSessionInfo {
  /** Null when the next prompt opens a new session. */
  sessionId: string | null;
  projectPath: string;
  model: string;
  sandboxed: boolean;
  access: FolderAccess;
  autoApprove: boolean;
  /** When the turn under way was sent. */
  runningSince: number | null;
}

export interface CodeModel {
  id: string;
  label: string;
}

export interface SessionSummary {
  id: string;
  title: string;
  updatedAt: number;
}

export interface ChangedFile {
  path: string;
  patch: string;
}

export interface GitStatus {
  isRepo: boolean;
  /** There is no git on this machine. */
  isGitMissing?: boolean;
  branch: string | null;
  hasRemote: boolean;
  hasUpstream: boolean;
  ahead: number;
  behind: number;
  files: {
    path: string;
    status: 'untracked' | 'conflicted' | 'renamed' | 'added' | 'deleted' | 'modified';
  }[];
}

export interface TerminalSize {
  cols: number;
  rows: number;
}

/**
 * The coding agent. Each page works in one folder at a time; what it starts ends with its window. Folders are those
 * that the user has chosen; `start` and `gitInit` ask about others.
 */
export const code = defineIpcContract('code', {
  openWindow: ipcMethod<(projectPath: string) => void>(),
  pickFolder: ipcMethod<() => string | null>(),
  /** While the coding agent is on view, folders that are opened from the menu are for the agent. */
  setOnView: ipcMethod<(isOnView: boolean) => void>(),
  /**
   * The latest first. `listedBefore`: the list of earlier versions, which pages kept for all accounts. Of it stays
   * where this account's agent has worked.
   */
  recentFolders: ipcMethod<(listedBefore?: string[]) => string[]>(),
  /** Takes the folder out of that list. */
  unlistFolder: ipcMethod<(projectPath: string) => void>(),
  models: ipcMethod<() => CodeModel[]>(),
  start:
    ipcMethod<(request: { projectPath: string; model: string; sessionId?: string }) => CodeSessionInfo>(),
  /** Answers the session that received it. */
  sendPrompt: ipcMethod<(text: string) => string>(),
  sessions: ipcMethod<() => SessionSummary[]>(),
  history: ipcMethod<() => TranscriptItem[]>(),
  pendingApprovals: ipcMethod<() => ApprovalRequested[]>(),
  respondApproval: ipcMethod<(requestId: string, decision: ApprovalDecision) => void>(),
  /** Brings back what files held before a command of the agent, or takes that back. */
  restoreFiles: ipcMethod<(toolCallId: string) => void>(),
  setAutoApprove: ipcMethod<(flag: boolean) => CodeSessionInfo>(),
  interrupt: ipcMethod<() => void>(),
  changedFiles: ipcMethod<() => ChangedFile[]>(),
  stop: ipcMethod<() => void>(),
  /** Answers the text of a file in the folder. */
  readFile: ipcMethod<(projectPath: string, file: string) => string>(),
  /** Answers the address of the folder's preview, with its key. */
  previewStatic: ipcMethod<(projectPath: string) => string>(),
  /** Lets the preview's pages connect to these sites until the window is closed. */
  allowPreviewSites: ipcMethod<(sites: string[]) => void>(),
  setFolderAccess: ipcMethod<(projectPath: string, grants: FolderAccess) => void>(),
  gitStatus: ipcMethod<(projectPath: string) => GitStatus>(),
  gitDiff: ipcMethod<(projectPath: string, file: string) => string>(),
  gitInit: ipcMethod<(projectPath: string) => void>(),
  gitCommit: ipcMethod<(projectPath: string, message: string) => void>(),
  gitCreateBranch: ipcMethod<(projectPath: string, name: string) => void>(),
  gitPush: ipcMethod<(projectPath: string) => void>(),
  /** Answers the terminal's id. */
  terminalOpen: ipcMethod<(request: TerminalSize & { projectPath: string }) => string>(),
  terminalWrite: ipcMethod<(id: string, data: string) => void>(),
  terminalResize: ipcMethod<(id: string, cols: number, rows: number) => void>(),
  /** Nobody shows it for now. Its shell goes on, and the next page that sets its size sees what it has printed. */
  terminalLeave: ipcMethod<(id: string) => void>(),
  terminalClose: ipcMethod<(id: string) => void>(),

  event: ipcEvent<[CodeAgentEvent]>({ addsUp: true }),
  /** Where the page in the preview could not connect to yet. */
  previewSites: ipcEvent<[sites: string[]]>(),
  terminalData: ipcStream<[{ id: string; data: string }]>(),
  terminalExit: ipcEvent<[{ id: string; exitCode: number }]>({ addsUp: true }),
});
