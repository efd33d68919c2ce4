import { app, Menu } from 'electron';
import type { Admission } from '../admission.ts';
import type { Translate } from '../i18n/i18n-service.ts';
import { launchArguments } from '../launch-arguments.ts';
import type { WindowManager } from '../windows/window-manager.ts';
import { buildDockMenu } from './dock-menu.ts';
import { buildJumpList } from './jump-list.ts';
import { MAX_RECENT_PROJECTS, type RecentProjects } from './recent-projects.ts';

export interface TaskbarMenuOptions {
  admission: Pick<Admission, 'isGranted'>;
  projectService: Pick<RecentProjects, 'getRecentProjects'>;
  windowManager: Pick<WindowManager, 'createWindow'>;
  translate: Translate;
  openOrFocusProject(folderPath: string): void;
  platform?: NodeJS.Platform;
}

/** Recent folders in the Windows jump list and the menu of the macOS dock icon. */
export class TaskbarMenuService {
  readonly #options: TaskbarMenuOptions;

  constructor(options: TaskbarMenuOptions) {
    this.#options = options;
  }

  async generate(): Promise<void> {
    const { admission, projectService, platform = process.platform } = this.#options;
    if (platform !== 'win32' && platform !== 'darwin') return;
    if (!admission.isGranted) {
      // Windows keeps the list after the application ends, including the folders of a user who has signed
      // out.
      if (platform === 'win32') app.setJumpList(null);
      return;
    }
    const folderPaths = await projectService.getRecentProjects(MAX_RECENT_PROJECTS);
    if (platform === 'win32') this.setupWindowsJumpList(folderPaths);
    else this.setupMacOSDockMenu(folderPaths);
  }

  setupWindowsJumpList(folderPaths: readonly string[]): void {
    const { translate } = this.#options;
    const { removedItems } = app.getJumpListSettings();
    app.setJumpList(
      buildJumpList(folderPaths, {
        program: process.execPath,
        launchArguments: launchArguments(),
        removedItems,
        translate,
      }),
    );
  }

  setupMacOSDockMenu(folderPaths: readonly string[]): void {
    const { translate, windowManager, openOrFocusProject } = this.#options;
    const createNewWindow = () => void windowManager.createWindow('workspace');
    app.dock?.setMenu(
      Menu.buildFromTemplate(buildDockMenu(folderPaths, { translate, openOrFocusProject, createNewWindow })),
    );
  }
}
