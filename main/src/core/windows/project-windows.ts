import type { BrowserWindow } from 'electron';
import type { WindowManager } from './window-manager.ts';

export interface ProjectWindowsOptions {
  windowManager: Pick<WindowManager, 'getWorkspaceWindows' | 'getProjectPathForWindow'>;
  projectService: {
    /** The project id known on this machine; nothing is asked of the service. */
    getProjectId(folderPath: string): number | null;
  };
}

/**
 * The windows that show a project. Each may know its folder by another path, as that of a link to it, so the
 * paths don't tell.
 */
export function windowsOfProject(
  projectId: number,
  { windowManager, projectService }: ProjectWindowsOptions,
): BrowserWindow[] {
  return windowManager.getWorkspaceWindows().filter((window) => {
    const folderPath = windowManager.getProjectPathForWindow(window);
    return folderPath !== null && projectService.getProjectId(folderPath) === projectId;
  });
}
