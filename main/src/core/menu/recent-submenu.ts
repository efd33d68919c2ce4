import type { MenuItemConstructorOptions } from 'electron';
import type { Translate } from '../i18n/i18n-service.ts';
import { folderLabel, shortenHome } from './folder-label.ts';

export interface RecentSubmenuContext {
  platform: NodeJS.Platform;
  homePath: string;
  translate: Translate;
  openInCurrentWindow(folderPath: string): void;
  openInNewWindow(folderPath: string): void;
  clearRecentProjects(): void;
}

export function buildOpenRecentSubmenu(
  folderPaths: readonly string[],
  context: RecentSubmenuContext,
): MenuItemConstructorOptions[] {
  const { translate } = context;
  const folders: MenuItemConstructorOptions[] =
    folderPaths.length === 0
      ? [{ id: 'no-recent-projects', label: translate('menu:noRecentProjects'), enabled: false }]
      : [...folderPaths.map((folderPath) => folderItem(folderPath, context)), { type: 'separator' }];
  return [
    ...folders,
    { label: translate('menu:clearRecentProjects'), click: () => context.clearRecentProjects() },
  ];
}

function folderItem(folderPath: string, context: RecentSubmenuContext): MenuItemConstructorOptions {
  const { platform, homePath, translate } = context;
  const location = shortenHome(folderPath, homePath, platform);
  return {
    label: folderLabel(folderPath, platform),
    toolTip: location,
    ...(platform === 'darwin' && { sublabel: location }),
    submenu: [
      { label: translate('menu:openInCurrentWindow'), click: () => context.openInCurrentWindow(folderPath) },
      { label: translate('menu:openInNewWindow'), click: () => context.openInNewWindow(folderPath) },
    ],
  };
}
