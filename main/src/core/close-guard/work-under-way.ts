import type { BrowserWindow } from 'electron';
import type { DocSyncBusyState } from '#shared/ipc/namespaces/doc-sync.ts';
import type { CloseConfirmationRequest } from '#shared/ipc/namespaces/window.ts';
import { type ProjectWindowsOptions, windowsOfProject } from '../windows/project-windows.ts';

const IDLE: DocSyncBusyState = { isScanning: false, hasLocalJobs: false };

/** What closing would interrupt. */
export type Work = Omit<CloseConfirmationRequest, 'type'>;

/** Documents on their way to the service. */
interface BusyStates {
  getAnyBusyState(): Promise<DocSyncBusyState>;
  getBusyStateForProjectId(projectId: number): Promise<DocSyncBusyState>;
  /** Emitted whenever a project has no work left, possibly many times. */
  on(event: 'idle', listener: () => unknown): unknown;
}

/** The coding agent's work for pages, which ends with them. */
interface AgentTurns {
  /** For this page, or for any. */
  isWorking(pageId?: number): boolean;
  /** Emitted whenever a turn has ended. */
  on(event: 'turn-ended', listener: () => unknown): unknown;
}

export interface WorkUnderWayOptions extends ProjectWindowsOptions {
  /** Without it nothing counts as busy. */
  busyStates?: BusyStates;
  agentTurns?: AgentTurns;
}

/** Knows the work that closing a window, or all of them, would interrupt. */
export class WorkUnderWay {
  readonly #options: WorkUnderWayOptions;

  constructor(options: WorkUnderWayOptions) {
    this.#options = options;
  }

  async all(): Promise<Work> {
    const { busyStates, agentTurns } = this.#options;
    return {
      busyState: (await busyStates?.getAnyBusyState()) ?? IDLE,
      isAgentWorking: agentTurns?.isWorking() ?? false,
    };
  }

  async in(window: BrowserWindow, folderPath: string | null): Promise<Work> {
    const busyState = folderPath === null ? IDLE : await this.#busyStateWithout(folderPath);
    return { busyState, isAgentWorking: this.isAgentWorkingIn(window) };
  }

  isAgentWorkingIn(window: BrowserWindow): boolean {
    return hasLivePage(window) && (this.#options.agentTurns?.isWorking(window.webContents.id) ?? false);
  }

  /** The documents under way of which closing this window would cut off: none if another one shows the same project. */
  async #busyStateWithout(folderPath: string): Promise<DocSyncBusyState> {
    const { projectService, busyStates } = this.#options;
    const projectId = projectService.getProjectId(folderPath);
    if (projectId === null || windowsOfProject(projectId, this.#options).length > 1) return IDLE;
    return (await busyStates?.getBusyStateForProjectId(projectId)) ?? IDLE;
  }
}

export function isUnderWay({ busyState, isAgentWorking }: Work): boolean {
  return busyState.hasLocalJobs || isAgentWorking;
}

/** A crashed page can neither save nor answer. */
export function hasLivePage(window: BrowserWindow): boolean {
  return !window.isDestroyed() && !window.webContents.isDestroyed() && !window.webContents.isCrashed();
}
