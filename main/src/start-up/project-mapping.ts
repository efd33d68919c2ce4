import { areaLog } from '#shared/log/area-log.ts';
import { componentLog } from '../core/diagnostics/component-log.ts';
import { summarizeError } from '../core/diagnostics/error-summary.ts';
import { logFolderRootAccess } from '../core/diagnostics/folder-access.ts';
import { windowsOfProject } from '../core/windows/project-windows.ts';
import type { WindowManager } from '../core/windows/window-manager.ts';

const lines = areaLog('DOC_SYNC');

export interface ProjectMappingOptions {
  windowManager: Pick<
    WindowManager,
    'getProjectPathForWindow' | 'getWorkspaceWindows' | 'hasWorkspaceWindow'
  >;
  projectService: {
    /** Sends a request if the id is not stored on this machine. */
    ensureProjectId(folderPath: string): Promise<number>;
    getProjectId(folderPath: string): number | null;
  };
  docSyncService: {
    start(projectId: number, folderPath: string): Promise<void>;
    stop(projectId: number): Promise<void>;
  };
}

const log = componentLog('folder-open', 'workspace');

/** Synchronises a folder while at least one workspace window shows it. */
export class ProjectMapping {
  readonly #options: ProjectMappingOptions;
  /** The project id each folder was opened with. It differs between accounts. */
  readonly #openedIds = new Map<string, number>();

  constructor(options: ProjectMappingOptions) {
    this.#options = options;
  }

  listen(windowManager: Pick<WindowManager, 'on'>): void {
    windowManager.on('project-mapped', (folderPath) => this.handleProjectMapped(folderPath));
    windowManager.on('project-unmapped', (folderPath) => this.handleProjectUnmapped(folderPath));
  }

  /** The window may close during each `await`, so this is checked again afterwards. */
  async handleProjectMapped(folderPath: string): Promise<void> {
    const { windowManager, projectService, docSyncService } = this.#options;
    try {
      log.info('project_mapped_started', { folderPath });
      void logFolderRootAccess({ folderPath, source: 'project_mapped' });
      const projectId = await projectService.ensureProjectId(folderPath);
      if (!windowManager.hasWorkspaceWindow(folderPath)) return;
      const payload = { projectId, folderPath };
      log.info('project_id_ready', payload);
      this.#openedIds.set(folderPath, projectId);
      await docSyncService.start(projectId, folderPath);
      if (!this.#isShown(projectId)) {
        await docSyncService.stop(projectId);
        return;
      }
      log.info('folder_open_finished', payload);
    } catch (error) {
      log.error(
        'folder_open_failed',
        { folderPath, error: summarizeError(error) },
        { fingerprint: 'folder_open.workspace.failed' },
      );
      lines.error('start 실패', { folderPath }, error);
    }
  }

  async handleProjectUnmapped(folderPath: string): Promise<void> {
    const { projectService, docSyncService } = this.#options;
    const projectId = this.#openedIds.get(folderPath) ?? projectService.getProjectId(folderPath);
    if (projectId === null || this.#isShown(projectId)) return;
    log.info('project_unmapped', { projectId, folderPath });
    try {
      await docSyncService.stop(projectId);
    } catch (error) {
      lines.error('stop 실패', { projectId, folderPath }, error);
    }
  }

  #isShown(projectId: number): boolean {
    return windowsOfProject(projectId, this.#options).length > 0;
  }
}
