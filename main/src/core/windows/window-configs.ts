/** The kinds of windows; each loads the page of the same name. */
export type WindowType = 'workspace' | 'auth' | 'project-launcher' | 'app-update' | 'code' | 'team-admin';

export interface WindowConfig {
  minWidth?: number;
  minHeight?: number;
  /** Without it, the platform's default size. */
  width?: number;
  height?: number;
  /** Created hidden, and shown maximised once the page is ready. */
  maximize?: boolean;
  alwaysOnTop?: boolean;
  /** Only one window of this type exists; opening it again focuses that one. */
  singleton?: boolean;
}

export const windowConfigs: Record<WindowType, WindowConfig> = {
  workspace: { minWidth: 480, minHeight: 280, maximize: true },
  auth: { width: 620, height: 800, minWidth: 620, minHeight: 800, singleton: true },
  'project-launcher': { minWidth: 480, minHeight: 400, maximize: true },
  'app-update': { width: 400, height: 500, alwaysOnTop: true },
  code: { width: 1280, height: 860, minWidth: 480, minHeight: 280 },
  'team-admin': { minWidth: 1080, minHeight: 600, maximize: true, singleton: true },
};
