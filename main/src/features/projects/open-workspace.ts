import type { WindowManager } from '../../core/windows/window-manager.ts';

export interface OpenWorkspaceOptions {
  windowManager: Pick<WindowManager, 'createWindow' | 'closeAllWindows'>;
  /** Has the open workspaces save; false if the user cancels. */
  prepareWindowsClose(): Promise<boolean>;
}

/** Opens a folder or an empty workspace and closes all other windows. */
export async function openWorkspaceForProject(
  projectPath: string | null,
  { windowManager, prepareWindowsClose }: OpenWorkspaceOptions,
): Promise<void> {
  if (!(await prepareWindowsClose())) return;
  const window = windowManager.createWindow(
    'workspace',
    projectPath ? { searchParams: { projectPath } } : {},
  );
  windowManager.closeAllWindows({ except: window });
}
