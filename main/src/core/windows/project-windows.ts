import type { BrowserWindow } from 'electron';
import type { WindowManager } from './window-manager.ts';

export interface ProjectWindowsOptions {
  windowManager: Pick<WindowManager, 'getWorkspaceWindows' | 'getProjectPathForWindow'>;
  projectService: {
    /** The id stored on this machine; sends no request. */
    getProjectId(folderPath: string): number | null;
  };
}

/**
 * The windows that show a project. Compares ids, because the same folder can have several paths, for instance
 * through a symbolic link.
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
