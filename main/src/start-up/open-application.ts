import type { ApplicationMenuService } from '../core/menu/application-menu.ts';
import type { RecentProjects } from '../core/menu/recent-projects.ts';
import type { TaskbarMenuService } from '../core/menu/taskbar-menu.ts';
import type { WindowManager } from '../core/windows/window-manager.ts';

export interface OpenApplicationOptions {
  applicationMenuService: Pick<ApplicationMenuService, 'generate'>;
  taskbarMenuService: Pick<TaskbarMenuService, 'generate'>;
  projectService: Pick<RecentProjects, 'getRecentProjects'>;
  deepLinkService: { tryHandleOpenProjectArg(): boolean };
  windowManager: Pick<WindowManager, 'createWindow' | 'closeAllWindows' | 'getAllWindows'>;
}

/** Opens the first window of whoever has just signed in, in place of all others. */
export async function openApplication(options: OpenApplicationOptions): Promise<void> {
  const { deepLinkService, windowManager } = options;
  await generateMenus(options);
  if (deepLinkService.tryHandleOpenProjectArg()) {
    for (const window of windowManager.getAllWindows('auth')) window.destroy();
    return;
  }
  const hasRecentProject = await findRecentProject(options);
  const window = windowManager.createWindow(hasRecentProject ? 'project-launcher' : 'workspace');
  windowManager.closeAllWindows({ except: window });
}

async function generateMenus({
  applicationMenuService,
  taskbarMenuService,
}: OpenApplicationOptions): Promise<void> {
  try {
    await applicationMenuService.generate();
    await taskbarMenuService.generate();
  } catch (error) {
    console.error('[AUTH_SESSION] 메뉴 생성 실패', error);
  }
}

async function findRecentProject({ projectService }: OpenApplicationOptions): Promise<boolean> {
  try {
    return (await projectService.getRecentProjects(1)).length > 0;
  } catch (error) {
    console.error('[AUTH_SESSION] 최근 프로젝트 조회 실패', error);
    return false;
  }
}
